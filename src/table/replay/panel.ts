/*
 * Builds the control bar of a replay and reports what the user does with it through the callbacks
 * given to the constructor. It does not move the replay itself: the owner answers by calling
 * showFrame and showPlaying, which bring slider and buttons up to date. Buttons are looked up by
 * their name attribute, so the names in the markup, in the Button type and in the actions must
 * agree.
 */
import { markup } from '../../base/markup'
import { setContent } from '../../lang/phrases'
import { icon } from '../../runtime/icons'
import { html } from '../../runtime/kit/elements'

const panel = () => markup`<div class="oppanel display_none">
  <button class="chip round" name="playpause" title="{Replay_play}" aria-label="{Replay_play}"></button>
  <input type="range" min="0" max="0" aria-label="{Replay_position}">
  <button class="chip round" name="backward" title="{Replay_back}" aria-label="{Replay_back}">${icon('left')}</button>
  <button class="chip framename" name="framename" title="{Replay_moves}"></button>
  <button class="chip round" name="forward" title="{Replay_forward}" aria-label="{Replay_forward}">${icon('right')}</button>
</div>`

type Button = 'playpause' | 'backward' | 'framename' | 'forward'

/** The buttons and the slider of a replay. */
export class ReplayPanel {
  readonly holder = html(panel())!
  readonly slider = this.holder.querySelector('input')!

  constructor(actions: Record<Button, () => void>, onSlide: (frame: number) => void) {
    for (const [name, action] of Object.entries(actions)) this.button(name as Button).onclick = action
    // Whoever presses them with the mouse has the keys for the replay.
    this.holder.onclick = ({ detail, target }) =>
      detail > 0 && (target as Element).closest<HTMLElement>('button')?.blur()
    // Setting the value from code fires no input event, so showFrame does not come back here.
    this.slider.oninput = () => onSlide(this.slider.valueAsNumber)
    this.showPlaying(false)
  }

  showFrame(current: number, count: number, name: string): void {
    // The maximum goes first, because a range input clamps its value: with the initial maximum of
    // 0, frame 5 would become 0.
    this.slider.max = String(count - 1)
    this.slider.value = String(current)
    this.button('framename').textContent = name
    this.button('backward').disabled = current <= 0
    this.button('forward').disabled = current >= count - 1
  }

  showPlaying(isPlaying: boolean): void {
    const button = this.button('playpause')
    // The attribute is still unset when the constructor calls this, so the first icon is set;
    // later calls with the same state leave the content alone.
    if (button.ariaPressed !== String(isPlaying)) setContent(button, icon(isPlaying ? 'pause' : 'play'))
    button.ariaPressed = String(isPlaying)
  }

  private button(name: Button): HTMLButtonElement {
    return this.holder.querySelector(`[name=${name}]`)!
  }
}
