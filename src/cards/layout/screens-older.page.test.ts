/*
 * Runs the shared screen checks with all four switches off.
 */
import { testScreens } from './screens.fixture'

testScreens('older')
