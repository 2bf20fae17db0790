/*
 * Collects the functions that become methods of elements and of images. They take the element as
 * their first argument, and installMethods in globals.ts wraps them so that `this` is passed
 * there. Methods that take markup as text clean it or hand it to the function for outside content
 * before it reaches the page.
 */
import { setChat } from '../lang/chat-text'
import { cleanMarkup } from '../lang/clean'
import { insertContent, setContent, setOutsideContent } from '../lang/content'
import { goSheet } from '../runtime/actions/sheets'
import { setMagicUser } from '../runtime/badges/player'
import { markAnimate } from '../runtime/celebrations'
import * as kit from '../runtime/kit/elements'
import { addTransform } from '../runtime/kit/transform'
import { cancelTransformation, transformationClick } from '../runtime/kit/transformed'
import { setMagic } from '../runtime/pictures/images'
import { find, findAll, findUp } from '../runtime/queries'
import { applySetting, type SettingValue } from '../runtime/settings'
import { setSpinner, toggleDisabled, waitForAction } from '../runtime/waiting'

/**
 * Parameters typed `never` let functions with any parameters fit, and `satisfies` still keeps
 * their exact types.
 */
export type Methods = Record<string, (element: never, ...given: never[]) => unknown>

/** What the effects put in the place of their names when they come. */
const nothing = () => undefined

/** Methods of every element: `element.hide()` is hide(element). */
export const ELEMENT_METHODS = {
  // The selector comes second here but first in find, so the two are swapped.
  $: (element: Element, selector: string) => find(selector, element),
  $$: (element: Element, selector: string) => findAll(selector, element),
  $up: findUp,
  addTransform,
  bounce: nothing,
  cancelTransformation,
  goSheet,
  hide: kit.hide,
  hideTo: kit.hideTo,
  // Returns the element, so that calls can be chained.
  html(element: Element, markup: string) {
    setContent(element, cleanMarkup(markup))
    return element
  },
  isVisible: kit.isVisible,
  langInsertAdjacentHTML: (element: Element, position: InsertPosition, markup: string) =>
    insertContent(element, position, cleanMarkup(markup)),
  makeVisible: kit.makeVisible,
  markAnimate,
  puff: nothing,
  setAttributes: kit.setAttributes,
  setChat,
  setContent(element: Element, ...given: [text: string]) {
    setOutsideContent(element, ...given)
    return element
  },
  setOnlyChildVisible: kit.setOnlyChildVisible,
  setSpinner,
  shake: nothing,
  show: kit.show,
  toggleDisabled,
  toggleVisible: kit.toggleVisible,
  track: (element: HTMLElement, name: string, value: SettingValue) => applySetting(element, name, value),
  transformationClick,
  waitForAction,
} satisfies Methods

/**
 * Kept apart because these go on the prototype of images alone.
 */
export const IMAGE_METHODS = { setMagic, setMagicUser } satisfies Methods
