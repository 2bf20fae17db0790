/** The two ways in which a table has its chat. Loaded after the table is drawn. */
import { env } from '../../base/env'
import { isTestAudience } from '../../base/test-audience'
import { chatapi, wantsChatService } from '../../chat/api/chatapi'
import { topicOf } from '../../chat/api/keys'
import type { ChatTable } from '../../chat/windows/table'
import { flagOf } from '../../gate/read'
import { loadModule } from '../../runtime/modules/loader'
import type { Game } from '../game'
import type { ChatView } from '../parts/chat'
import { TableChatLittle } from './little'

/** The record that carries the table's lines where the chat service does. */
export async function serviceChannel({ item }: Game): Promise<string | undefined> {
  return (await chatapi.viaService()) ? `${topicOf(`table:${item}`, true)}.message` : undefined
}

export async function makeChat(game: Game): Promise<ChatView | undefined> {
  // In a replay only a real player may write; at a running table this is false for watchers too.
  const readOnly = game.vgame.isReplay && !game.seats.isRealPlayer
  // The test audience is asked last, and only if neither of the first two conditions has already
  // chosen the chat element.
  if (env.OZVENA || flagOf(wantsChatService()) || (await isTestAudience(20))) {
    const element = await loadModule('custom/chat')
    // The game may have ended while the module was loading, so `DONE` is checked after the wait;
    // no chat is then built for it.
    return !element || game.DONE ? undefined : new TableChatLittle(game, readOnly)
  }
  const windows = await loadModule('mods/chat')
  if (!windows || game.DONE) return undefined
  return new windows.Chat({ id: game.item, notitle: true, classname: 'table_chat', game: chatTable(game), readOnly })
}

/**
 * What the chat window may know and do of its table. The changing values are getters because the
 * object is made once: a plain `myPlace: seats.myPlace` would keep the seat of that moment after
 * the user has moved to another.
 */
function chatTable(game: Game): ChatTable {
  const { seats, info, view, chat, screen, areas } = game
  return {
    item: game.item,
    chatParent: areas.chatParent,
    get maxPlayers() {
      return seats.maxPlayers
    },
    get myPlace() {
      return seats.myPlace
    },
    get isBridge() {
      return info.isbridge
    },
    get nochatopps() {
      return flagOf(info.gameInfo.raw.nochatopps)
    },
    get isMaximized() {
      return game.isActive
    },
    get chatAlways() {
      return screen.chatAlways
    },
    get chatBottom() {
      return chat.chatBottom
    },
    getPlace: person => seats.getPlace(person),
    // An empty seat gives undefined, not an error.
    personAt: seat => seats.getPlayer(seat)?.uid,
    arrowSymbol: seat => view.arrowSymbol(seat),
    chatVisible: message => chat.chatVisible(message),
    playerChat: (seat, text) => chat.playerChat(seat, text),
    installLittle: (name, little, enable) => game.panels.installLittle(name, little, enable),
    // The route is handed to the game's scope, so the window has no end of its own to call.
    route: (record, handler) => void game.scope.add(game.addRoute({ [record]: handler })),
    send: (command, text) => game.commands.send(command, text),
  }
}
