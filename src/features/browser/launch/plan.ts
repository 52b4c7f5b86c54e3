/*
 * Turns the configuration and the state of the machine into one plan: executable, profile folder
 * and the reasons for both. The browser is chosen first, because the profile depends on its kind
 * and on whether it is packaged as a snap. A configured executable wins; otherwise the system's
 * default is matched against the installed browsers. Nothing is started or created here, and an
 * unusable configured path or a machine without a browser ends in an exception.
 */
import { homedir } from 'node:os';
import { join } from 'node:path';
import type { BrowserConfig } from '../../../common/config.ts';
import { codedError } from '../../../common/errors.ts';
import { expandHome } from '../../../platform/foundation/paths.ts';
import { ostrelUserDataDir } from '../data-root.ts';
import { detectDefaultBrowserKind, type Detection } from './default-browser.ts';
import {
  findChromeExecutable,
  type Host,
  kindOrChrome,
  type KnownKind,
  listInstalledBrowsers,
  NO_BROWSER,
  systemUserDataDir,
} from './installed.ts';
import { profileWithinReach, snapFolder, snapOf } from './snap.ts';

export interface BrowserLaunch {
  executable: string;
  /**
   * An executable whose path names no known browser counts as 'chrome'.
   */
  kind: KnownKind;
  /** Why another browser than the system's default is used; empty otherwise. */
  note: string;
  userDataDir: string;
  /** The rule that chose `userDataDir`. */
  profileMode: 'explicit' | 'ostrel' | 'system' | 'custom';
  /**
   * The folder inside `userDataDir`, 'Default' unless configured.
   */
  profileDirectory: string;
}

type Choice = Pick<BrowserLaunch, 'executable' | 'kind' | 'note'>;

/** Which browser a start uses, and with which profile. */
export function resolveBrowserLaunch(config: Partial<BrowserConfig>, detection: Detection = {}): BrowserLaunch {
  // A blank setting counts as none. A path that can't be used throws here, so it is never silently
  // replaced by another browser.
  const configured = config.executablePath?.trim() && findChromeExecutable(config.executablePath);
  const choice: Choice = configured
    ? { executable: configured, kind: kindOrChrome(configured), note: '' }
    : chooseInstalled(detection);
  const profileDirectory = config.profileDirectory?.trim() || 'Default';
  return { ...choice, ...chooseProfile(config, choice, detection), profileDirectory };
}

function chooseInstalled(detection: Detection): Choice {
  const installed = listInstalledBrowsers(detection);
  const [first] = installed;
  if (!first) throw codedError('NO_BROWSER', NO_BROWSER);

  const preferred = detectDefaultBrowserKind(detection);
  // Without a detected or known kind nothing matches, and the first installed browser is used.
  // Among several of one kind the earliest in the search order wins.
  const match = installed.find(({ kind }) => kind === preferred?.kind);
  const { path: executable, kind } = match ?? first;
  if (match || !preferred || preferred.raw === '-') return { executable, kind, note: '' };
  const reason = preferred.unsupported
    ? `OS default browser (${preferred.raw}) is not Chromium-based`
    : `default browser is ${preferred.kind} but executable missing`;
  return { executable, kind, note: `${reason}; using ${kind}` };
}

function chooseProfile(
  config: Partial<BrowserConfig>,
  { executable, kind }: Choice,
  host: Host,
): Pick<BrowserLaunch, 'profileMode' | 'userDataDir'> {
  const home = host.home ?? homedir();
  // Moves a hidden folder below the home to where a snap may open it; other folders stay as they
  // are.
  const within = (dir: string) => profileWithinReach(expandHome(dir), executable, home);
  const explicit = config.userDataDir?.trim();
  if (explicit) return { profileMode: 'explicit', userDataDir: within(explicit) };
  const profile = config.profile?.trim() || 'ostrel';
  // Lowercase serves the comparison alone: a custom path keeps its case.
  switch (profile.toLowerCase()) {
    case 'ostrel':
      return { profileMode: 'ostrel', userDataDir: within(ostrelUserDataDir(host)) };
    case 'system': {
      // This path skips `within`, which would turn /h/.config/chromium into
      // common/config/chromium, whereas the snap's profile is taken from common/chromium.
      const snap = snapOf(executable);
      return {
        profileMode: 'system',
        userDataDir: snap ? join(snapFolder(snap, home), kind) : systemUserDataDir(kind, host),
      };
    }
    default:
      // Any other word is taken as a path, so a misspelt 'system' becomes a folder name.
      return { profileMode: 'custom', userDataDir: within(profile) };
  }
}
