import { supabaseReady } from '../../gate/hosted'
import type { Supabase } from './client'

/** The whole client; the floors below know only the part of it that they use. */
export const hostedClient = (): Promise<Supabase> => supabaseReady as Promise<Supabase>
