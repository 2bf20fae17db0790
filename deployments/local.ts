import type { Deployment } from '../src/base/deployment'

/** The client with the local service: browsers send every `.localhost` name to this machine. */
export default {
  domains: {
    main: 'ludrano.localhost',
    mirror: 'vizidovovadi.localhost',
    zentola: 'zentola.localhost',
    kobrina: 'kobrina.localhost',
    ozvena: 'ozvena.localhost',
  },
  service: 'as the page',
  developerGate: 'ws://127.0.0.1:1338',
} satisfies Deployment
