/*
 * Turns a name into an inline SVG picture as `Markup`. A name leads through one table to a list of
 * shapes, one list drawn here and the others taken from lucide, and icon() writes each shape as an
 * element inside an svg whose view box of 24 by 24 fits them all. A name that is known only at run
 * time has to pass hasIcon() first, because icon() looks it up without a check.
 */
import * as lucide from 'lucide'
import { Markup, markup } from '../base/markup'
import { attributes } from './attributes'

/** The icon set has no domino. */
const domino: lucide.IconNode = [
  ['rect', { width: 12, height: 20, x: 6, y: 2, rx: 2 }],
  ['path', { d: 'M9 12h6M12 7h.01M10 15.5h.01M14 18.5h.01' }],
]

/** Our names for the pictures of the icon set; a feature adds its own here, and only these reach the build. */
const ICONS = {
  add: lucide.Plus,
  alert: lucide.TriangleAlert,
  arrowBig: lucide.ArrowBigUp,
  arrowUp: lucide.ArrowUp,
  back: lucide.ArrowLeft,
  bell: lucide.Bell,
  bellOff: lucide.BellOff,
  bolt: lucide.Zap,
  bug: lucide.Bug,
  calendar: lucide.Calendar,
  camera: lucide.Camera,
  cards: lucide.PlayingCards,
  chat: lucide.MessageCircle,
  check: lucide.Check,
  chess: lucide.ChessKnight,
  clock: lucide.Clock,
  close: lucide.X,
  coins: lucide.Coins,
  copy: lucide.Copy,
  delete: lucide.Trash,
  dice: lucide.Dice5,
  domino,
  down: lucide.ChevronDown,
  edit: lucide.Pencil,
  eye: lucide.Eye,
  eyeOff: lucide.EyeOff,
  external: lucide.ExternalLink,
  flag: lucide.Flag,
  gavel: lucide.Gavel,
  gem: lucide.Gem,
  gift: lucide.Gift,
  rooms: lucide.LayoutGrid,
  history: lucide.History,
  home: lucide.House,
  info: lucide.Info,
  language: lucide.Languages,
  left: lucide.ChevronLeft,
  lock: lucide.Lock,
  menu: lucide.Menu,
  mic: lucide.Mic,
  micOff: lucide.MicOff,
  more: lucide.Ellipsis,
  next: lucide.SkipForward,
  offline: lucide.WifiOff,
  pause: lucide.Pause,
  users: lucide.Users,
  person: lucide.User,
  personAdd: lucide.UserPlus,
  play: lucide.Play,
  refresh: lucide.RefreshCw,
  right: lucide.ChevronRight,
  robot: lucide.Bot,
  rocket: lucide.Rocket,
  search: lucide.Search,
  seat: lucide.Armchair,
  send: lucide.Send,
  settings: lucide.Settings,
  share: lucide.Share2,
  sheet: lucide.NotebookText,
  shield: lucide.Shield,
  shop: lucide.ShoppingBag,
  signIn: lucide.LogIn,
  signOut: lucide.LogOut,
  sort: lucide.ArrowDownWideNarrow,
  sound: lucide.Volume2,
  soundOff: lucide.VolumeX,
  sparkles: lucide.Sparkles,
  star: lucide.Star,
  student: lucide.GraduationCap,
  trophy: lucide.Trophy,
  tv: lucide.Tv,
  undo: lucide.Undo2,
  up: lucide.ChevronUp,
  video: lucide.Video,
  videoOff: lucide.VideoOff,
} as const

export type IconName = keyof typeof ICONS

/**
 * Looks at the table's own keys: with `in`, an inherited name such as 'toString' would pass too,
 * and icon() would then fail on a value that has no map().
 */
export const hasIcon = (name: string): name is IconName => Object.hasOwn(ICONS, name)

/** An icon in the colour and size of the text around it (class `icon`). A control that shows only one names itself. */
export function icon(name: IconName): Markup {
  // Each shape is a pair of tag and attributes, so 'domino' gives a rect and then a path. The tag
  // goes in as it stands, which is why it must come from the table and never from a caller.
  const shapes = ICONS[name].map(([tag, shape]) => markup`<${Markup.unchecked(tag)}${attributes(shape)}/>`)
  return markup`<svg class="icon" viewBox="0 0 24 24" aria-hidden="true">${shapes}</svg>`
}
