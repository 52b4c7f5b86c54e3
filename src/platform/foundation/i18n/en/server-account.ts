/*
 * Gathers the English wording for choosing a model, signing in and out, the desktop client and its
 * approval prompts. Part of it is written here and part is read from a common table of setup
 * texts, so a sentence used in both places has one source. Those reads happen once, when the
 * module is first evaluated, and the finished object holds plain values afterwards. To reword a
 * borrowed entry, edit the common table, bearing in mind that its other users change with it.
 */
import { SETUP_TEXTS } from '../../../../common/setup-texts.ts';

/**
 * Only the English branch is taken, so the borrowed entries match the language of the texts
 * written below. A key that is missing from that branch would read as undefined at run time
 * instead of failing on load, so renaming one there means changing the reads here as well.
 */
const shared = SETUP_TEXTS.en;

/**
 * Texts in one group depend on each other's wording. The "Always Allow" hint quotes the label of
 * its button, so the two must be changed together. The probe messages all start from "You are
 * signed in", because a model that fails to answer does not undo the sign-in. The invalid settings
 * text ends in a colon and needs the list of problems after it, while the window failure puts
 * {error} on a first line of its own and the advice on the next. For entries read from `shared`,
 * `as const` makes the property readonly but leaves its type as the common table declares it.
 */
export default {
  'web.configKeyInvalid': '"{key}" is not a setting.',
  'web.modelEmpty': 'Choose a model first.',
  'web.modelTestTimeout': shared.setupModelTimeout,
  'web.modelEffortUnsupported': 'This model has no reasoning levels to choose from.',
  'web.modelEffortInvalid': 'This model has no reasoning level "{effort}". It offers: {allowed}.',

  'web.setupKeyRequired': shared.setupKeyRequired,
  'web.setupModelRequired': shared.setupModelRequired,
  'web.setupProbeTimeout': 'You are signed in, but the model did not answer in time. Try it again in a moment.',
  'web.setupProbeInsufficientBalance':
    'You are signed in, but your balance is too low to use the model. Top up to start chatting.',
  'web.setupProbeFailed': 'You are signed in, but the model could not be reached: {message}',

  'web.setupBrowserUnsupported': shared.setupBrowserUnsupported,
  'web.setupBrowserRemote': shared.setupBrowserRemote,
  'web.setupBrowserExpired': 'This sign-in has expired or was used already. Go back to VovazoRE and start again.',
  'web.setupBrowserCodeInvalid': 'The sign-in code was not accepted ({message}).',
  'web.setupBrowserNetwork': 'The sign-in service could not be reached ({message}).',
  'web.setupBrowserFailed': 'The sign-in could not be completed ({message}).',
  'web.setupBrowserPageTitle': 'Sign in to VovazoRE',
  'web.setupBrowserPageDone': 'You are signed in',
  'web.setupBrowserPageDoneHint': 'You can close this tab and go back to VovazoRE.',
  'web.setupBrowserPageFail': 'Could not sign you in',
  'web.setupBrowserPageFailHint': 'Go back to VovazoRE and try again.',
  'web.setupBrowserPageForbidden': 'Finish signing in on the computer that runs VovazoRE.',
  'web.setupBrowserPageMissingCode': shared.setupBrowserMissingCode,

  'web.logoutNotLoggedIn': 'You are not signed in.',
  'web.logoutEnvLocked': shared.setupEnvLocked,
  'web.desktopLogoutFirst': shared.setupLogoutFirst,
  'web.desktopIdentityMissing': shared.setupIdentityMissing,
  'web.desktopTermsRequired': shared.setupTermsRequired,
  'web.desktopKessamLocked': 'This setting follows your sign-in and cannot be changed by hand.',

  'desktopClient.invalidImages': 'These screenshots cannot be sent. Check their format, size and number.',
  'desktopClient.invalidService': 'The address of the support service is not valid.',
  'desktopClient.invalidFeedback': 'The feedback is empty or too long.',
  'desktopClient.previewRequired': 'Preview the feedback before you send it.',
  'desktopClient.notConfigured': 'This service is not set up in this build.',
  'desktopClient.feedbackFailed': 'The feedback could not be sent. Try again in a moment.',
  'desktopClient.unsupported': 'This works only in the desktop app, on the computer that runs it.',
  'desktopClient.notReady': 'The update is not ready yet.',
  'desktopClient.invalidAction': 'The desktop app does not know this action.',
  'desktopClient.failed': 'That did not work. Try again in a moment.',

  'desktopClient.startFailed': 'VovazoRE could not start. Close this window before you try again.',
  'desktopClient.instanceRunning': 'Another VovazoRE is using the same data. Quit it first, then open this one again.',
  'desktopClient.settingsInvalid': 'These security settings are invalid. Correct them in {file}:',
  'desktopClient.noDisplay':
    'There is no screen here to open the window on. Run this from a desktop session, or use "ostrel web" and open its address in any browser.',
  'desktopClient.noBrowser':
    'The window needs Chrome, Chromium, Edge or Brave. Install one of them or set browser.executablePath in {file}, or use "ostrel web" and open its address in any browser.',
  'desktopClient.windowFailed':
    'The window could not be opened: {error}\nUpdate the browser or name another one in {file} as browser.executablePath, or use "ostrel web" and open its address in any browser.',

  'web.nativeToolTitle': 'Let This App Use a Tool?',
  'web.nativeActionTitle': 'Allow This Action?',
  'web.nativeConfigTitle': 'Change the Workspace?',
  'web.nativeAccessTitle': 'Allow Full Access?',
  'web.nativeApp': 'App: {value}',
  'web.nativeRequest': 'Tool: {value}',
  'web.nativeWorkspace': 'Workspace: {value}',
  'web.nativeArgs': 'It would be called with: {value}',
  'web.nativeActionSummary': 'VovazoRE needs your approval to go on.',
  'web.nativeAccessSummary':
    'In this chat the agent will run commands and change files without asking you first. Allow it only for work you trust. Full access ends when you leave the chat.',
  'web.nativeDeny': 'Deny',
  'web.nativeAllowOnce': 'Allow Once',
  'web.nativeAllowChat': 'Allow for This Chat',
  'web.nativeAllowAlways': 'Always Allow',
  'web.nativeAlwaysHint': '“Always Allow” lets every app use this tool from now on, without asking.',
} as const;
