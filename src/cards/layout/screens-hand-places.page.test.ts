/*
 * Runs the shared screen checks with hand places switched on.
 */
import { testScreens } from './screens.fixture'

testScreens('newer with hand places')
