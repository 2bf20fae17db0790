// Runs Vite's own command line; its configuration is TypeScript that Vite bundles, which it need not remark on.
process.env.VITE_CONFIG_NATIVE_IGNORE_WARNING = 'true'
await import('../node_modules/vite/bin/vite.js')
