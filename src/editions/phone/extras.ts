/*
 * Builds the optional members of the phone bridge from the plugins that the app carries. A plugin
 * that is missing leaves its member out, so callers test for the member itself. Failed toasts,
 * alerts, haptics and banner showing or hiding go to the given handler, while the screenshot
 * functions and the banner's start and create return promises whose failures are the caller's to
 * handle.
 */
import type { PhoneBridge } from '../../base/phone-app'
import { plugin } from './plugins'

type Failed = (failure: unknown) => void

/** What the app shows and signals by its own means. A member is there only where the app carries the plugin for it. */
export function nativeExtras(failed: Failed): Partial<PhoneBridge> {
  const [toast, dialog, haptics] = [plugin('Toast'), plugin('Dialog'), plugin('Haptics')]
  return {
    ...(toast && {
      toast: (text, duration) =>
        void toast.show({ text, duration: duration === 'short' ? 'short' : 'long', position: 'bottom' }).catch(failed),
    }),
    ...(dialog && { alert: ({ title, text }) => void dialog.alert({ title, message: text }).catch(failed) }),
    ...(haptics && {
      impact: strength => void haptics.impact({ style: strength.toUpperCase() }).catch(failed),
      notifySuccess: () => void haptics.notification({ type: 'SUCCESS' }).catch(failed),
    }),
    ...camera(),
    ...bannerAds(failed),
  }
}

function camera(): Pick<PhoneBridge, 'screenshot'> {
  // Both are needed, because a screenshot arrives as a path and its bytes can only be had through
  // the file plugin.
  const [screen, files] = [plugin('Screenshot'), plugin('Filesystem')]
  if (!screen || !files) return {}
  const read = async (path: string) => {
    const { data } = await files.readFile({ path })
    // atob gives one character for each byte, so the character codes are the bytes: "/9g=" becomes
    // 255, 216.
    return new Blob([Uint8Array.from(atob(data), letter => letter.charCodeAt(0))])
  }
  return {
    screenshot: { take: async () => (await screen.take()).path, read, remove: path => files.deleteFile({ path }) },
  }
}

function bannerAds(failed: Failed): Pick<PhoneBridge, 'banner'> {
  const ads = plugin('AdMob')
  if (!ads) return {}
  const banner = {
    show: () => void ads.showBanner().catch(failed),
    hide: () => void ads.hideBanner().catch(failed),
    onImpression: (listener: () => void) => void ads.addListener('bannerAdImpression', listener),
  }
  // Resolves with the plain object and not with the plugin, which would answer to "then" and be
  // taken for a promise.
  return { banner: { start: () => ads.initialize(), create: async () => banner } }
}
