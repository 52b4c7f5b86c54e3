import { type Browser, type BrowserContextOptions, chromium, type Page } from 'playwright-core';
import { findSystemProgram } from '../../../scripts/system-programs.js';
import { isCleaningUp, whenAllDone, whenDone } from '../lifetime.ts';

export interface PageOptions extends BrowserContextOptions {
  /** Page errors and console errors that the test provokes on purpose. */
  expectedErrors?: RegExp[];
  /** Further command-line switches. */
  args?: string[];
  /** For a Chromium of its own with all that belongs to its window, where frames can have processes of their own. */
  isWhole?: boolean;
}

/** Starts a browser that can resolve no name but loopback. */
const launch = (executablePath: string | undefined, args: string[] = []): Promise<Browser> =>
  chromium.launch({
    executablePath,
    args: ['--disable-quic', '--host-resolver-rules=MAP * ~NOTFOUND, EXCLUDE 127.0.0.1, EXCLUDE localhost', ...args],
  });

/** The system's Chromium with all that belongs to a browser's window, closed when the test ends. */
export async function launchChromium(args?: string[]): Promise<Browser> {
  const browser = await launch(findSystemProgram('chromium'), args);
  whenDone(() => browser.close());
  return browser;
}

/** Chromium without its window, which costs more than many of the pages in it. Closed when all tests of the file are over. */
async function launchShell(args: string[]): Promise<Browser> {
  const browser = await launch(findSystemProgram('headlessShell') ?? findSystemProgram('chromium'), args);
  whenAllDone(() => browser.close());
  return browser;
}

const shells = new Map<string, Promise<Browser>>();

/** The tests of a file share one for each set of switches. */
function sharedShell(args: string[]): Promise<Browser> {
  const key = args.join(' ');
  const shell = shells.get(key) ?? launchShell(args);
  shells.set(key, shell);
  return shell;
}

/** What pages report while their server is away, in whichever way the connections to it end. */
export const SERVER_AWAY = /WebSocket|net::ERR_|Failed to fetch/;

/** A page in a browser context of its own. Any uncaught error or console error in it fails the test. */
export async function openPage({
  expectedErrors = [],
  args = [],
  isWhole,
  ...options
}: PageOptions = {}): Promise<Page> {
  const browser = await (isWhole ? launchChromium(args) : sharedShell(args));
  const context = await browser.newContext({ viewport: { width: 1360, height: 860 }, locale: 'en-US', ...options });
  // Where all cores are busy, drawing the pages of a long document takes more than the usual half minute.
  context.setDefaultTimeout(90_000);
  whenDone(() => context.close());
  const errors: string[] = [];
  // A server that was started after the page is stopped before it, which the page is right to complain of.
  const report = (error: string) => isCleaningUp() || errors.push(error);
  context.on('weberror', (event) => report(event.error().stack ?? event.error().message));
  context.on('console', (message) => {
    if (message.type() === 'error') report(`${message.text()} (${message.location().url})`);
  });
  whenDone(() => {
    const unexpected = errors.filter((error) => !expectedErrors.some((pattern) => pattern.test(error)));
    if (unexpected.length > 0) throw new Error(`The page reported errors:\n${unexpected.join('\n')}`);
  });
  return context.newPage();
}
