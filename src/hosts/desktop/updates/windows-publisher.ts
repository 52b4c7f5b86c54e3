import { execFile } from 'node:child_process';
import { readFileSync } from 'node:fs';
import { win32 } from 'node:path';
import { promisify } from 'node:util';
import { assetFile } from '../../../platform/foundation/install-tree.ts';

const TIMEOUT_MS = 60_000;
const MAX_OUTPUT = 16_384;

/** Fails unless the file is signed by whoever signed the running program. */
export async function verifyWindowsPublisher(file: string, executable: string): Promise<void> {
  const root = process.env.SystemRoot ?? 'C:\\Windows';
  const powershell = win32.join(root, 'System32', 'WindowsPowerShell', 'v1.0', 'powershell.exe');
  const script = readFileSync(assetFile('hosts/desktop/assets/verify-publisher.ps1'), 'utf8');
  const encoded = Buffer.from(script, 'utf16le').toString('base64');
  await promisify(execFile)(powershell, ['-NoProfile', '-NonInteractive', '-EncodedCommand', encoded], {
    windowsHide: true,
    timeout: TIMEOUT_MS,
    maxBuffer: MAX_OUTPUT,
    // Not in the script, where a path could become code.
    env: { ...process.env, OSTREL_UPDATE_FILE: file, OSTREL_UPDATE_APP: executable },
  });
}
