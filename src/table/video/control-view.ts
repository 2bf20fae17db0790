import { markup } from '../../base/markup'
import { recordOf, textOf } from '../../gate/read'
import { setContent } from '../../lang/phrases'
import type { PageTab } from '../../panel/rightpanel'
import { icon } from '../../runtime/icons'
import { construct } from '../../runtime/kit/construct'
import { makeVisible } from '../../runtime/kit/visibility'
import { type BigWindow, makeBigWindow } from '../../runtime/kit/windows'
import { cssInject } from '../../runtime/styles'
import type { Game } from '../game'
import type { VideoControl } from './control'

const ICON = markup`<svg class="icon videoicon" viewBox="0 0 24 24" aria-hidden="true">
  <path class="lens" d="M4 7h9a2 2 0 0 1 2 2v1.5l6-3v9l-6-3V15a2 2 0 0 1-2 2H4a2 2 0 0 1-2-2V9a2 2 0 0 1 2-2z"/>
  <path class="slash" d="M3 3l17 18"/><circle class="dot" cx="20" cy="21" r="3"/><path class="warning" d="M18 13l6 11H12z"/>
</svg>`

const line = (name: string, text: string) =>
  markup`<label class="switchline" data-line="${name}"><span>${text}</span><input type="checkbox" role="switch" name="${name}"></label>`
const choice = (mode: string, text: string) =>
  markup`<label class="switchline"><input type="radio" name="mode" value="${mode}"><span>${text}</span></label>`

const FORM = markup`${line('on', '{Activatevideochat}')}
  <p data-line="elsewhere">{Videoinotherwindow} <button type="button" class="default" name="here">{Usehere}</button></p>
  <p data-line="idle" class="soft">{Video_idle}</p>
  <p data-line="viewer">{Video_viewer}</p>
  ${line('mic', '{Microphone}')}<p class="denied" data-line="micdenied">${icon('micOff')}<span>{Microphonedenied}</span></p>
  <p data-line="nearby">{Video_nearby}</p>
  ${line('cam', '{Camera}')}<p class="denied" data-line="camdenied">${icon('videoOff')}<span>{Cameradenied}</span></p>
  <div data-line="mode">${choice('all', '{Everyonewitheveryone}')}${choice('screen', '{Screenmode}')}</div>`

const field = (form: HTMLFormElement, name: string) => form.elements.namedItem(name) as HTMLInputElement

/** The video icon, and the form behind it: once as a tab of the side panel, once in a window. */
export class ControlView {
  private readonly icon = construct('button.little_icon.chip.round.display_none[title={Videochat}]')
  private readonly forms: HTMLFormElement[] = []
  private readonly tab: PageTab = { object: this.makeForm(), icon: this.icon, caption: '{Videochat}' }
  private window: BigWindow | undefined
  private hasTab = false
  private isStyled = false

  constructor(
    private readonly game: Game,
    private readonly control: VideoControl,
  ) {
    setContent(this.icon, ICON)
    this.icon.style.order = '7'
    this.icon.onclick = () => this.icon.closest('ozu-tabs') || this.open()
    game.areas.littleIcons.append(this.icon)
    game.scope.add(() => this.window?.remove())
    void cssInject('video').then(() => {
      this.isStyled = true
      control.mediaStateChanged()
    })
  }

  async open(): Promise<void> {
    const { item } = this.game
    if (!this.window) {
      const options = {
        repeatid: `mediacontrol_${item}`,
        title: '{Videochat}',
        origin: item,
        simple: true,
        compact: true,
      }
      this.window = makeBigWindow(options, markup`<div class="mediaform_holder"></div>`)
      this.window.querySelector('.mediaform_holder')?.append(this.makeForm())
    }
    this.draw()
    await this.window.promiseShow()
  }

  draw(): void {
    const { hasMedia, myRoom, isElsewhere, mediaShown, mediaLeft } = this.control
    const state = (isOn: boolean | undefined) => (myRoom ? (isOn ? 'on' : 'off') : '')
    Object.assign(this.icon.querySelector('svg')!.dataset, {
      media: isElsewhere ? 'elsewhere' : hasMedia ? 'on' : 'off',
      cam: state(myRoom?.myCamera),
      mic: state(myRoom?.myMicrophone),
    })
    for (const form of this.forms) this.fill(form)
    if (!this.isStyled) return
    void makeVisible(this.icon, mediaShown)
    const hasTab = mediaShown && !mediaLeft
    if (hasTab === this.hasTab) return
    this.hasTab = hasTab
    if (hasTab) this.game.panels.addPanelTab(this.tab)
    else this.game.panels.removePanelTab(this.tab)
  }

  cloneIcon(): Node | undefined {
    return this.isStyled ? this.icon.querySelector('svg')?.cloneNode(true) : undefined
  }

  private get mode(): string {
    return textOf(recordOf(this.game.info.gameInfo.raw.media).mode) || 'all'
  }

  private makeForm(): HTMLFormElement {
    const form = document.createElement('form')
    form.className = 'mediaform'
    setContent(form, FORM)
    form.onsubmit = event => event.preventDefault()
    form.onchange = ({ target }) => void this.changed(form, target as HTMLInputElement)
    field(form, 'here').onclick = () => this.control.useHere()
    this.forms.push(form)
    return form
  }

  private fill(form: HTMLFormElement): void {
    const { hasMedia, myRoom, mediaRoom: room, isElsewhere, hasFounderControl } = this.control
    const { isbridge, isteaching } = this.game.info
    const lines: Readonly<Record<string, unknown>> = {
      on: hasFounderControl,
      elsewhere: isElsewhere,
      idle: !(hasFounderControl || isElsewhere || room?.viewer || myRoom),
      viewer: room?.viewer,
      mic: myRoom,
      cam: myRoom,
      nearby: room?.nearbyMuted,
      micdenied: room?.micDenied && !room.myMicrophone,
      camdenied: room?.cameraDenied && !room.myCamera,
      mode: hasFounderControl && isbridge && !isteaching,
    }
    for (const each of form.querySelectorAll<HTMLElement>('[data-line]')) each.hidden = !lines[each.dataset.line!]
    field(form, 'on').checked = hasMedia
    field(form, 'mic').checked = Boolean(myRoom?.myMicrophone)
    field(form, 'cam').checked = Boolean(myRoom?.myCamera)
    for (const radio of form.querySelectorAll<HTMLInputElement>('[name=mode]')) {
      radio.checked = radio.value === this.mode
      radio.disabled = !hasMedia
    }
  }

  private async changed(form: HTMLFormElement, { name, checked }: HTMLInputElement): Promise<void> {
    const { control, game } = this
    if (name === 'cam' || name === 'mic') await control.myRoom?.setMyStream(name === 'cam' ? 'video' : 'audio', checked)
    else if (control.hasFounderControl)
      await game.commands.send('media', field(form, 'on').checked ? field(form, 'mode').value || this.mode : 'off')
    // What was refused goes back.
    this.draw()
  }
}
