import { hash } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { isInside } from '../../../platform/security/canonical-path.ts';

const URL_ATTRIBUTE = { script: /\ssrc="([^"]*)"/, link: /\shref="([^"]*)"/ };

/** Pins the scripts and style sheets that a page names to their present content under `root`. */
export function withIntegrity(html: string, root: string): string {
  return html.replace(/<(script|link)\s[^>]*>/g, (tag, name: keyof typeof URL_ATTRIBUTE) => {
    if (/\sintegrity\s*=/.test(tag) || (name === 'link' && !tag.includes('rel="stylesheet"'))) return tag;
    return tag.replace(URL_ATTRIBUTE[name], (attribute, url: string) => {
      const digest = digestOf(url, resolve(root));
      return digest ? `${attribute} integrity="sha384-${digest}"` : attribute;
    });
  });
}

function digestOf(url: string, root: string): string | undefined {
  if (/^(?:[a-z]+:|\/\/)/i.test(url)) return undefined;
  try {
    const file = join(root, decodeURIComponent(url.replace(/[?#].*/s, '')));
    return isInside(file, root) ? hash('sha384', readFileSync(file), 'base64') : undefined;
  } catch {
    // The browser will report the missing file itself.
    return undefined;
  }
}
