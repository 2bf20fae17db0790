/*
 * Runs the shared screen checks on the newer layout's switches.
 */
import { testScreens } from './screens.fixture'

testScreens('newer')
