/**
 * English texts for the outcome of checking an app: how it mounts, draws, fits its window, reaches
 * outside hosts and passes its self-test. Many tell the reader what to change, not only what
 * failed. The limits of 8 and 5 seconds are plain wording here, so they have to be edited together
 * with the timeouts they describe. Code samples survive filling because their braces hold spaces:
 * `{ text }` does not match a placeholder such as `{text}`. In the text on unmocked tools `{name}`
 * is meant to be filled, so the name “search” yields a call that can be copied,
 * mock.invoke('search', fn).
 */
export default {
  appVerifyMountTimeout:
    'mount() had not finished after 8 seconds. Draw the interface first and return; load data afterwards, without awaiting it in mount().',
  appVerifyEmptyRender:
    'The app mounted but drew nothing: its root holds no text and no control. Check that it renders into ctx.el, and that it shows something while it has no data.',
  appVerifyRootOverflow:
    'The content is larger than the window, so the app’s root itself scrolls. Give the outermost element height: 100%, give each flex child down to the scrolling area min-height: 0 and min-width: 0, and put overflow: auto on that area alone.',
  appVerifyScreenshotNoRoot: 'The window was closed before its screenshot could be taken.',
  appVerifyScreenshotFailed: 'The screenshot failed',
  appVerifyWarnConsoleError: 'Errors in the console while the app ran: {count}. The detail is the first.',
  appVerifyWarnExternal:
    'Requests to outside hosts: {count}. The app will not work offline; use the built-in libraries (os.lib) or files in its own package.',
  appVerifyWarnSmallOverflow:
    'The layout overflows in a window of {w} × {h}. Replace fixed sizes with flexible ones, and let rows wrap or scroll.',
  appVerifyWarnOutOfBounds: 'Elements that stick out of the window: {count}. The detail is the first.',
  appSelfTestMissing: 'The app has no selfTest. An app that you built must have one.',
  appSelfTestMissingIntro:
    'The app “{title}” ({appId}) has no self-test. Add `async selfTest({ os, assert, mock })` to the default export of its app.js. Cover its main behaviour in named cases with `await assert.case(name, fn)`. While it runs, os.storage is an empty store in memory and os.ask is a stub: script answers with `mock.ask((prompt) => ({ text }))`, and every tool but llm with `mock.invoke(name, fn)`. It must finish within 5 seconds. Then verify the app again.',
  appSelfTestNoOs: 'The self-test could not run, because the app is no longer mounted.',
  appSelfTestInvokeUnmocked:
    "No real tool runs during the self-test. Register this one's result first, with mock.invoke('{name}', fn).",
  appSelfTestTimeout:
    'The self-test had not finished after 5 seconds. Look for a promise that never settles, or a wait for the user or for a real service.',
  appSelfTestFailIntro:
    'The self-test of the app “{title}” ({appId}) failed. Find the cause and fix the app; change the test only if it expects the wrong thing. Then verify the app again.',
  appSelfTestFailSection: 'The failure:',
} as const;
