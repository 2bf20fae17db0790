import type { AreaClass } from '../area'
import { AroundTables } from './around-tables'
import { Assistant } from './assistant'
import { Chats } from './chats'
import { Clubs } from './clubs/clubs'
import { ClubMoney } from './clubs/money'
import { Shop } from './clubs/shop'
import { Uploads } from './clubs/uploads'
import { EventResults } from './deals/event'
import { Protocols } from './deals/protocols'
import { DealSources } from './deals/sources'
import { Directory } from './directory'
import { Hosted } from './hosted/hosted'
import { Invitations } from './invitations'
import { Liveness } from './liveness'
import { Notifications } from './notifications'
import { People } from './people'
import { NewTables } from './play/new-tables'
import { Queues } from './play/queues'
import { Puzzles } from './puzzles'
import { Reports } from './reports'
import { SignIn } from './sign-in'
import { Tables } from './tables'
import { Teaching } from './teaching'
import { TourEditing } from './tournaments/editing'
import { TourEntries } from './tournaments/entries'
import { Tournaments } from './tournaments/tournaments'
import { Video } from './video'

/** Of several areas that know one command, the first that takes it answers. */
export const AREAS: readonly AreaClass[] = [
  SignIn,
  Hosted,
  Notifications,
  Directory,
  People,
  Invitations,
  // Before the tables: it makes those that are only shown on request.
  AroundTables,
  Tables,
  Video,
  DealSources,
  Protocols,
  EventResults,
  Teaching,
  Queues,
  NewTables,
  Tournaments,
  TourEntries,
  TourEditing,
  Clubs,
  ClubMoney,
  Shop,
  Uploads,
  Chats,
  Assistant,
  Puzzles,
  Reports,
  // Last: it says "ok" to what nobody else took.
  Liveness,
]
