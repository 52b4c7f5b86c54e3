import { existsSync, mkdtempSync, readFileSync, rmSync, statSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { extname, join } from 'node:path';
import type { Page } from 'playwright-core';
import { buildOffice, OFFICE_OUT, type OfficeApp } from '../../../scripts/build/office.ts';
import { ROOT } from '../../../scripts/build/tree.ts';
import type { AppId } from '../../../web/office/suite/contract.ts';
import type { OfficeWindow } from '../../../web/office/suite/contract/frame.ts';
import { whenAllDone } from '../lifetime.ts';
import { serve } from '../loopback.ts';
import { openPage, type PageOptions } from './page.ts';

declare const L: OfficeWindow['L'];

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

/** Opens a file in an office page, as if it had been chosen there. */
export async function openInPage(page: Page, bytes: Uint8Array, name: string): Promise<void> {
  await page.evaluate(
    async ([data, fileName]) => {
      const content = Uint8Array.from(atob(data), (char) => char.charCodeAt(0));
      await L.app.openFile(new File([content], fileName));
    },
    [Buffer.from(bytes).toString('base64'), name] as const,
  );
}

/** What an office page gives to be saved while `act` runs in it. */
export async function savedBy(page: Page, act: () => Promise<unknown>): Promise<Buffer> {
  const kept = await page.evaluateHandle(() => {
    const { saveFile } = L;
    const files: Blob[] = [];
    L.saveFile = async (_, blob) => {
      files.push(blob);
      return 'saved';
    };
    return { files, saveFile };
  });
  await page.evaluate(act);
  const data = await kept.evaluate(async ({ files, saveFile }) => {
    L.saveFile = saveFile;
    const bytes = new Uint8Array((await files[0]?.arrayBuffer()) ?? new ArrayBuffer());
    return Array.from(bytes, (byte) => String.fromCharCode(byte)).join('');
  });
  return Buffer.from(data, 'latin1');
}

const built = new Map<AppId, Promise<string>>();

/** Opens a page that holds a fixture instead of a real app. */
async function openFixture(id: AppId, app: OfficeApp, query: string, options?: PageOptions) {
  const build = async () => {
    const out = mkdtempSync(join(tmpdir(), 'office-'));
    whenAllDone(() => rmSync(out, { recursive: true }));
    await buildOffice({ [id]: app }, out);
    return out;
  };
  const building = built.get(id) ?? build();
  built.set(id, building);
  const [folder, page] = await Promise.all([building, openPage(options)]);
  const url = `${await serveOffice(folder)}${id}/`;
  await page.goto(`${url}?${query}`);
  await page.waitForFunction('globalThis.L?.app');
  return { page, url };
}

const FIXTURES = join(ROOT, 'test/support/browser/fixtures');

/** A page that holds no real app but a list of words, with every part of the toolkit in use. */
export function openSmallApp(query = 'new&lang=en', options?: PageOptions): Promise<{ page: Page; url: string }> {
  const entry = join(FIXTURES, 'small-office-app.ts');
  const body = '<div class="cmdbars"><div class="menurow" id="menurow"></div></div>';
  const app = { name: 'Wrennal', label: 'Wrennal word processor', entry, body };
  return openFixture('wrennal', app, query, options);
}

/** A page with nothing but drawing objects, and their editor. */
export async function openDrawing(options?: PageOptions): Promise<Page> {
  const app = { name: 'Dovrin', label: 'Drawing', entry: join(FIXTURES, 'drawing/app.ts'), body: '' };
  return (await openFixture('dovrin', app, 'new&lang=en', options)).page;
}
