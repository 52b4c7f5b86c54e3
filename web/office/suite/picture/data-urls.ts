import { blobToDataURL } from '../files/read.ts';

const inlined = new Map<string, Promise<string>>();

/** A resource as text that an image may hold. Null when it can't be had. */
export async function dataUrl(address: string): Promise<string | null> {
  if (address.startsWith('data:')) return address;
  let text = inlined.get(address);
  if (!text) {
    text = fetchDataUrl(address);
    inlined.set(address, text);
  }
  try {
    return await text;
  } catch {
    // The page shows nothing there either. Another try may find it.
    inlined.delete(address);
    return null;
  }
}

async function fetchDataUrl(address: string): Promise<string> {
  const response = await fetch(address);
  if (!response.ok) throw new Error(`${address}: HTTP ${response.status}`);
  return blobToDataURL(await response.blob());
}

/** The text of a rule or style with its addresses made data. */
export async function inlineUrls(css: string, base: string): Promise<string> {
  const addresses = new Set(Array.from(css.matchAll(/url\((["']?)(.*?)\1\)/g), ([, , address = '']) => address));
  let text = css;
  for (const address of addresses) {
    if (address.startsWith('data:') || address.startsWith('#')) continue;
    const data = await dataUrl(new URL(address, base).href);
    text = text.replaceAll(address, data ?? 'data:,');
  }
  return text;
}
