/*
 * Builds one card of portrait, pupil count, name and a line of text, whose setters change it in
 * place. The name is written twice, at once from what is known and again when the user has loaded.
 */
import { User } from '../../core/users/user'
import { setContent } from '../../lang/phrases'
import { construct } from '../../runtime/kit/elements'
import '../../people/person'

const FACE = 80

/** At a teaching table the tile shows its teacher instead of the seats. */
export class TeacherCard {
  readonly element = construct('.teachercard')
  private readonly person = document.createElement('ozu-person')
  private readonly pupils = construct('span.pupils[hidden]')
  private readonly name = construct('b.ellipsis')
  private readonly set = construct('span.set.hideempty')
  private teacher = ''

  constructor() {
    Object.assign(this.person.dataset, { size: FACE, caption: 'none', noinfo: '1' })
    const face = construct('.badge', this.element)
    face.append(this.person, this.pupils)
    this.element.append(this.name, this.set)
  }

  /**
   * The same id again does nothing. A new one replaces the name at once, if only by an empty text.
   */
  async setTeacher(id: string): Promise<void> {
    if (id === this.teacher) return
    this.teacher = id
    this.person.dataset.id = id
    this.name.textContent = User.set(id)?.firstname ?? ''
    const user = (await User.whenloaded(id)) ?? User.get(id)
    // An answer for an earlier teacher may come late and must not overwrite the present name.
    if (user && id === this.teacher) this.name.textContent = user.firstname
  }

  setLine(text: string): void {
    setContent(this.set, text)
  }

  setPupils(count: number): void {
    this.pupils.hidden = count <= 0
    this.pupils.textContent = String(count)
  }
}
