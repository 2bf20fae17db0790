/*
 * Answers each message with one solver, whose tables outlast a question.
 */
import { answer } from './answer'
import { PreferansSolver } from './solver'

const solver = new PreferansSolver()
self.onmessage = ({ data }) => self.postMessage(answer(solver, data))
