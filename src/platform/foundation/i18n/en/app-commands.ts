/**
 * Holds the English output of the `app` commands, from usage and listing through creation, running
 * and verification to export and import. Names in braces are filled in by the caller, so renaming
 * one here breaks the match with the value passed. Some texts are fragments: the tags and
 * `appImportReplaced` begin with a space because they are joined to what precedes them, as in "(3
 * files). It replaces the version that was there." The reader varies too: "you" in `appRunConfirm`
 * is the user being asked, while `appRunDenied` and `appControlNoDesktop` speak to whoever ran the
 * command on the user's behalf.
 */
export default {
  'ostrel.appUsage':
    'Usage:\n  app list\n  app info <name>\n  app new <name> [title]\n  app check <name>\n  app verify <name> [--shot] [--keep] [--desktop|--cdp]\n  app open|close|restart <name>\n  app export <name> [--out <path>]\n  app import <file.opx> [--force]\n  app remove <name>',
  'ostrel.appNotFound':
    'There is no app "{name}". "app list" shows the names; one from the market begins with "mivo.".',
  'ostrel.appTagBuiltin': ' [built in]',
  'ostrel.appTagBundled': ' [bundled]',
  'ostrel.appTagMivo': ' [from the market]',
  'ostrel.appListBuiltinHeader': 'Built-in apps ({count}):',
  'ostrel.appListOstrelHeader': 'Other apps ({count}):',
  'ostrel.appNone': 'There are no other apps. "app new <name>" creates one.',
  'ostrel.appInfoBuiltin': '{icon} {name} ({title}) is built in. Its source is there to read, not to change: {appFile}',
  'ostrel.appInfo':
    'Name: {name}\nTitle: {title}\nIcon: {icon}\nWindow: {window}\nDescription: {description}\nFolder: {dir}\nSource: {appFile}',

  'ostrel.appNameInvalid':
    '"{name}" cannot be an app\'s name. Use Latin letters, digits and hyphens; the title after it may be in any language.',
  'ostrel.appExists': 'The name "{name}" is taken. Choose another, or edit that app.',
  'ostrel.appMetaConflict':
    'The app was not created: {reasons}. Every new app starts with the icon 🧩, so an earlier app that still has it needs another in its SKILL.md first.',
  'ostrel.appCreateFailed': 'The app could not be created: {message}',
  'ostrel.appCreated':
    'Created {name} ({title}) in {dir}. It already runs as a starter. Edit {appFile}, give it its own icon and description in SKILL.md, then run "app check {name}" and "app verify {name} --shot".',
  'ostrel.appRemoved': 'Removed {name} and its folder {dir}.',
  'ostrel.appRemoveForbidden':
    "{name} cannot be removed: it ships with the program, or lies in a skill folder that is not this installation's own.",
  'ostrel.appRemoveFailed': 'The app could not be removed: {message}',

  'ostrel.appRunConfirm':
    'Run the app {name}? It can do whatever you can do on this desktop, and its files are new, or have changed since you allowed it. While it is being built in this conversation, you will not be asked again.\nFolder: {dir}',
  'ostrel.appRunDenied':
    'The user did not allow {name} to run. Go on without running it, or tell the user what you need it for.',
  'ostrel.appControlUnsupported':
    'This needs the desktop, and this session has none. "app check" works here; for the rest the user can start "ostrel web".',
  'ostrel.appControlNoDesktop':
    'No desktop is showing this session, so {name} cannot be reached. Ask the user to open the desktop, then try again.',
  'ostrel.appOpened': 'Opened {name} (desktops told: {count}).',
  'ostrel.appClosed': 'Closed {name} (desktops told: {count}).',
  'ostrel.appRestarted': 'Restarted {name} (desktops told: {count}).',
  'ostrel.appCheckBuiltin': '{name} is built in, and has no package of its own to check.',
  'ostrel.appVerifyTimeout':
    'The verification did not finish in time. Look for an endless loop, or for a wait in mount or selfTest that never ends.',
  'ostrel.appVerifyNoBrowser':
    "No browser could be started for the verification. Run it again with --desktop to use the user's open desktop. {error}",
  'ostrel.appSelfTestMissing':
    'The app has no self-test. Add a selfTest function to its default export, with a case for each main behaviour.',
  'ostrel.appSelfTestFailed': 'The self-test failed. Mend the cause of the failing case, then verify again.',
  'ostrel.appVerifyScreenshotFailed': 'The screenshot could not be taken. Verify again, or leave out --shot.',

  'ostrel.appExportForbidden': "{name} cannot be exported. Only the user's own apps and those from the market can.",
  'ostrel.appExported':
    "Exported {name} {version} to {path} ({count} files, {kb} KB). The app's saved data is not in it.",
  'ostrel.appExportFailed': '{name} could not be exported: {message}',
  'ostrel.appImportNotFound': 'There is no file {path}.',
  'ostrel.appImportInvalid': '{path} is not a valid app package: {message}',
  'ostrel.appImportCheckFailed': 'The app in {path} fails the check, and was not installed: {reasons}',
  'ostrel.appImportExists':
    '{name} is installed already, in version {oldVersion}; the package has {newVersion}. If the user wants it replaced, repeat with --force.',
  'ostrel.appImported': 'Installed {name} {version} in {dir} ({count} files).{replaced}',
  'ostrel.appImportReplaced': ' It replaces the version that was there.',
  'ostrel.appImportFailed': '{path} could not be installed: {message}',
} as const;
