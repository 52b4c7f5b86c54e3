import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { findSystemProgram } from '../../scripts/system-programs.js';
import { tempDir } from './home.ts';

/**
 * An executable for `browser.executablePath`: the system's Chromium, unable to reach anything but loopback. Other
 * names do not resolve, or with `webPort` all lead to the TLS server on that port, whatever its certificate says.
 */
export function confinedChromium({ webPort }: { webPort?: number } = {}): string {
  const dir = tempDir();
  const file = join(dir, 'chromium');
  const rules = `MAP * ${webPort ? `127.0.0.1:${webPort}` : '~NOTFOUND'}, EXCLUDE 127.0.0.1, EXCLUDE localhost`;
  const switches = [`'--host-resolver-rules=${rules}'`, '--disable-quic', '--no-proxy-server'];
  if (webPort) switches.push('--ignore-certificate-errors');
  const command = `exec '${findSystemProgram('chromium')}' ${switches.join(' ')} "$@"`;
  // A browser that is killed leaves a folder in its temporary directory.
  writeFileSync(file, `#!/bin/sh\nexport TMPDIR='${dir}'\n${command}\n`, { mode: 0o755 });
  return file;
}

/** The living processes, a browser's helpers included, whose command line holds the text. Linux only. */
export function processesNaming(text: string): number[] {
  return readdirSync('/proc').flatMap((pid) => {
    try {
      return /^\d+$/.test(pid) && readFileSync(`/proc/${pid}/cmdline`, 'utf8').includes(text) ? Number(pid) : [];
    } catch {
      // It ended while the list was being read.
      return [];
    }
  });
}
