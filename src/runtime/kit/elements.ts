/** The element kit in one import: making elements, showing and hiding them. */
export { autofit } from './autofit'
export {
  type ClickHandler,
  type ConstructPart,
  construct,
  createblock,
  createtree,
  html,
  isChildOf,
  setAttributes,
} from './construct'
export { isVisible, type ShownHooks, whenHidden } from './shown'
export {
  afterTransition,
  hide,
  hideTo,
  makeVisible,
  prefersStillness,
  rectWithoutTransform,
  setOnlyChildVisible,
  show,
  toggleVisible,
} from './visibility'
