import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { chromium, type Page } from 'playwright-core';
import { sleep } from '../../../src/common/time.ts';
import { confinedChromium } from '../chromium.ts';
import { tempDir, type TempHome } from '../home.ts';
import { whenDone } from '../lifetime.ts';
import { startProgram } from '../program.ts';

/** A screen that nobody sees, until the test ends. Gives its name for `DISPLAY`. */
export async function hiddenScreen(): Promise<string> {
  const options = ['-displayfd', '1', '-screen', '0', '1400x900x24', '-noreset', '-nolisten', 'tcp'];
  const screen = spawn('Xvfb', options, { stdio: ['ignore', 'pipe', 'ignore'] });
  whenDone(() => screen.kill());
  return `:${String(await once(screen.stdout, 'data')).trim()}`;
}

/** An executable for `browser.executablePath` that opens a debugging port too, by which a test can look into the window. */
export function observableChromium(): string {
  const file = join(tempDir(), 'chromium');
  writeFileSync(file, `#!/bin/sh\nexec '${confinedChromium()}' --remote-debugging-port=0 "$@"\n`, { mode: 0o755 });
  return file;
}

/** Starts the built program, and waits until its window is there. */
export async function startDesktopProgram(home: TempHome, env: NodeJS.ProcessEnv) {
  const profile = join(home.dataRoot, 'desktop', 'browser');
  const portFile = join(profile, 'DevToolsActivePort');
  // A browser that was killed leaves the port that it had.
  rmSync(portFile, { force: true });
  const program = startProgram(home, ['desktop'], { DBUS_SESSION_BUS_ADDRESS: '', ...env });
  const over = program.ended.then(({ stdout, stderr }) => {
    throw new Error(`The program ended without a window:\n${stdout}${stderr}`);
  });
  const [port = ''] = await Promise.race([textOf(portFile), over]);
  const browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`);
  const [context] = browser.contexts();
  const page = context?.pages()[0];
  if (!context || !page) throw new Error('The window has no page');
  return { ...program, profile, context, page };
}

async function textOf(file: string): Promise<string[]> {
  for (;;) {
    const lines = existsSync(file) ? readFileSync(file, 'utf8').split('\n') : [];
    if (lines.length > 1) return lines;
    await sleep(20);
  }
}

/** Waits until the shell has loaded, and gives the test its exports. */
export async function booted(page: Page): Promise<void> {
  await page.locator('#os').waitFor({ state: 'attached' });
  await page.waitForFunction('globalThis.__ostrelBooted');
  await page.evaluate(`import(document.querySelector('script[type=module]').src).then((module) => {
    globalThis.shell = module;
  })`);
}
