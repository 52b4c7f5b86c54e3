/*
 * Asks the operating system which application handles https links and classifies the answer. The
 * platform picks one of three readers, each of which runs a system command and extracts an
 * identifier from its output. That identifier is then matched to a known browser kind. Nothing
 * readable gives null, whereas an identifier that matches no known kind still gives a result,
 * marked unsupported.
 */
import { execFileSync } from 'node:child_process';
import { existsSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { asList, asRecord, asText, parseJson } from '../../../common/json.ts';
import { detectBrowserKind, type Host, type KnownKind } from './installed.ts';

export interface DefaultBrowserInfo {
  /** Null when the default is not of the Chromium family. */
  kind: KnownKind | null;
  source: 'launchservices' | 'xdg-settings' | 'xdg-mime' | 'registry';
  /** The bundle id, desktop entry or ProgId as it was read. */
  raw: string;
  /**
   * True exactly when the kind is null.
   */
  unsupported: boolean;
}

/**
 * Replacing the runner replaces the commands only: on macOS the preferences file is still looked
 * up on disk under the home folder.
 */
export interface Detection extends Host {
  /** Gives a command's trimmed output; the empty text when it is missing or fails. */
  run?: (command: string, args: string[], timeoutMs: number) => string;
}

const LAUNCH_SERVICES = 'com.apple.LaunchServices/com.apple.launchservices.secure';
const USER_CHOICE = String.raw`HKCU\Software\Microsoft\Windows\Shell\Associations\UrlAssociations\https\UserChoice`;

/** The browser that the system opens https links with, or null when the system does not say. */
export function detectDefaultBrowserKind(detection: Detection = {}): DefaultBrowserInfo | null {
  const { platform = process.platform } = detection;
  if (platform === 'darwin') return detectDefaultBrowserKindDarwin(detection);
  return platform === 'win32' ? detectDefaultBrowserKindWin32(detection) : detectDefaultBrowserKindLinux(detection);
}

function detectDefaultBrowserKindDarwin({ run = output, home = homedir() }: Detection): DefaultBrowserInfo | null {
  const plist = join(home, 'Library/Preferences', `${LAUNCH_SERVICES}.plist`);
  // The text route runs when the file is missing or when its JSON yields no https handler.
  const id =
    (existsSync(plist) && httpsHandlerInJson(run('plutil', ['-convert', 'json', '-o', '-', plist], 5000))) ||
    httpsHandlerInText(run('defaults', ['read', LAUNCH_SERVICES, 'LSHandlers'], 5000));
  return id ? found('launchservices', id) : null;
}

function httpsHandlerInJson(json: string): string | undefined {
  return asList(asRecord(parseJson(json)).LSHandlers)
    .map(asRecord)
    .filter((handler) => handler.LSHandlerURLScheme === 'https')
    .map((handler) => asText(handler.LSHandlerRoleAll || handler.LSHandlerRoleViewer))
    .find((id) => id && id !== '-');
}

/**
 * Cutting at each opening brace also splits an entry that holds a nested block. A piece may then
 * start inside that block and carry two role lines, such as "-" followed by "com.example.browser",
 * before the https scheme.
 */
function httpsHandlerInText(text: string): string | undefined {
  for (const piece of text.split('{')) {
    if (!/LSHandlerURLScheme\s*=\s*https\s*;/i.test(piece)) continue;
    const ids = [...piece.matchAll(/LSHandlerRoleAll\s*=\s*"?([\w.-]+)"?\s*;/g)].map(([, id = '']) => id);
    // An id with a dot is preferred, so "com.example.browser" wins over a "-" that stands before
    // it. Without one, the first id other than "-" serves.
    const chosen = ids.find((id) => id.includes('.')) ?? ids.find((id) => id !== '-');
    if (chosen) return chosen;
  }
  return undefined;
}

function detectDefaultBrowserKindLinux({ run = output }: Detection): DefaultBrowserInfo | null {
  const entry = run('xdg-settings', ['get', 'default-web-browser'], 3000);
  if (!entry) return null;
  const bySettings = found('xdg-settings', entry);
  // A recognised kind, or a name known to lie outside the Chromium family, settles the matter:
  // "firefox.desktop" returns as unsupported without a second command.
  if (bySettings.kind || /safari|firefox|mozilla/i.test(entry)) return bySettings;
  const byMime = found('xdg-mime', run('xdg-mime', ['query', 'default', 'x-scheme-handler/https'], 3000));
  // The second answer counts only if it is recognised; otherwise the first is kept, with its own
  // source and raw text.
  return byMime.kind ? byMime : bySettings;
}

function detectDefaultBrowserKindWin32({ run = output }: Detection): DefaultBrowserInfo | null {
  // From a line such as "ProgId    REG_SZ    ChromeHTML" this takes "ChromeHTML".
  const progId = /ProgId\s+REG_SZ\s+(\S+)/i.exec(run('reg', ['query', USER_CHOICE, '/v', 'ProgId'], 5000))?.[1];
  return progId ? found('registry', progId) : null;
}

function found(source: DefaultBrowserInfo['source'], raw: string): DefaultBrowserInfo {
  const kind = detectBrowserKind(raw);
  return { kind: kind === 'unknown' ? null : kind, source, raw, unsupported: kind === 'unknown' };
}

/**
 * Blocks the whole process until the command ends, for at most about the given time. A missing
 * program, a non-zero exit, a time-out and output beyond 8 MiB all throw, and so all give the
 * empty text.
 */
function output(command: string, args: string[], timeout: number): string {
  try {
    const maxBuffer = 8 * 1024 * 1024;
    return execFileSync(command, args, {
      encoding: 'utf8',
      stdio: 'pipe',
      windowsHide: true,
      timeout,
      maxBuffer,
    }).trim();
  } catch {
    // Without an answer the preferred installed browser is used.
    return '';
  }
}
