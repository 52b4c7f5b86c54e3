import { existsSync, mkdtempSync, readFileSync, rmSync, statSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { extname, join } from 'node:path';
import type { Page } from 'playwright-core';
import { buildOffice, OFFICE_OUT, type OfficeApp } from '../../../scripts/build/office.ts';
import { ROOT } from '../../../scripts/build/tree.ts';
import type { AppId } from '../../../web/office/suite/contract.ts';
import { whenAllDone } from '../lifetime.ts';
import { serve } from '../loopback.ts';
import { openPage, type PageOptions } from './page.ts';

const TYPES: Record<string, string> = {
  '.html': 'text/html',
  '.js': 'text/javascript',
  '.css': 'text/css',
  '.svg': 'image/svg+xml',
  '.json': 'application/json',
  '.webmanifest': 'application/manifest+json',
};

/** Serves a folder of built office pages. Gives its address, with a slash at the end. */
export async function serveOffice(folder = OFFICE_OUT): Promise<string> {
  const { url } = await serve((req, res) => {
    const { pathname } = new URL(req.url ?? '', 'http://localhost');
    const asked = join(folder, decodeURIComponent(pathname));
    const file = existsSync(asked) && statSync(asked).isDirectory() ? join(asked, 'index.html') : asked;
    if (!existsSync(file)) return res.writeHead(404).end();
    res.setHeader('Content-Type', TYPES[extname(file)] ?? 'application/octet-stream');
    return res.end(readFileSync(file));
  });
  return `${url}/`;
}

/** Opens the built page of an office app by itself. */
export async function openOfficePage(app: AppId, query = 'new&lang=en', options?: PageOptions): Promise<Page> {
  const [url, page] = await Promise.all([serveOffice(), openPage(options)]);
  await page.goto(`${url}${app}/?${query}`);
  await page.waitForFunction('globalThis.L?.app');
  return page;
}

let smallApp: Promise<string> | undefined;

/** A page that holds no real app but a list of words, with every part of the toolkit in use. */
export async function openSmallApp(query = 'new&lang=en', options?: PageOptions): Promise<{ page: Page; url: string }> {
  const entry = join(ROOT, 'test/support/browser/fixtures/small-office-app.ts');
  const app: OfficeApp = { name: 'Wrennal', label: 'Wrennal word processor', entry, body: '<div id="menurow"></div>' };
  smallApp ??= (async () => {
    const out = mkdtempSync(join(tmpdir(), 'office-'));
    whenAllDone(() => rmSync(out, { recursive: true }));
    await buildOffice({ wrennal: app }, out);
    return out;
  })();
  const [folder, page] = await Promise.all([smallApp, openPage(options)]);
  const url = `${await serveOffice(folder)}wrennal/`;
  await page.goto(`${url}?${query}`);
  await page.waitForFunction('globalThis.L?.app');
  return { page, url };
}
