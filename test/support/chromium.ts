import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { findSystemProgram } from '../../scripts/system-programs.js';
import { tempDir } from './home.ts';

/** An executable for `browser.executablePath`: the system's Chromium, unable to resolve any name but loopback. */
export function confinedChromium(): string {
  const file = join(tempDir(), 'chromium');
  const rules = 'MAP * ~NOTFOUND, EXCLUDE 127.0.0.1, EXCLUDE localhost';
  const command = `exec '${findSystemProgram('chromium')}' '--host-resolver-rules=${rules}' --disable-quic "$@"`;
  writeFileSync(file, `#!/bin/sh\n${command}\n`, { mode: 0o755 });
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
