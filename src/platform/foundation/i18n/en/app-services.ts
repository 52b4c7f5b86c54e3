/**
 * Words what the user is told about an app's background service: permission to start it, a missing
 * Node.js, and the installation of the terminal component. `startConfirm` says "its" and has no
 * `{name}`, so it makes sense only next to text that names the app. The 10 minutes and Node.js 24
 * are fixed in the wording and must be kept in step with the real limits by hand. The `web.` keys
 * label the service as a process and reject an unusable folder name.
 */
export default {
  'services.nodeMissing':
    'This app needs Node.js for its background service, and none was found. Install Node.js 24 or later, or point OSTREL_NODE_BIN to it.',
  'services.notAllowed': 'The background service of {name} was not allowed to start.',
  'services.startConfirm':
    'Start its background service, which goes on while the window is open. You are asked because the files of the app are new, or have changed since you allowed it. Once you allow it, it starts without asking until they change again.\nFolder: {dir}',
  'services.ptyBundledMissing':
    'The terminal component is not available here. In the desktop edition only the built-in Terminal has it; if that is what you opened, reinstall VovazoRE.',
  'services.ptyInstalling': 'Installing the terminal component ({pkg}). This is needed only once…',
  'services.ptyReady': 'The terminal component is ready.',
  'services.ptyTimeout': 'Installing {pkg} took more than 10 minutes and was stopped. Check the network and try again.',
  'services.ptyNoNpm': 'npm is needed to install {pkg}, but is not available: {message}',
  'services.ptyInstallFailed': 'Installing {pkg} failed (npm ended with {status}).',
  'services.ptyUnloadable':
    '{pkg} was installed but cannot be loaded: its native part does not fit this system or this version of Node.js.',
  'web.proc.app': 'App service: {name}',
  'web.proc.appRole': "Does an app's work in the background",
  'web.mountNameInvalid': "This folder's name cannot be used. Rename the folder and add it again.",
} as const;
