/** How a report fared. `number`: the service's own number for it. `notice`: what to tell the user instead. */
export type Outcome = { sent: true; number?: string | undefined } | { sent: false; notice: string }

export const UNAVAILABLE: Outcome = { sent: false, notice: '{Bugreportunavailable}' }
export const FAILED: Outcome = { sent: false, notice: '{Bugreportfailed}' }
