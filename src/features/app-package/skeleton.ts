// What a new app starts from.
import { readFileSync } from 'node:fs';
import { assetFile } from '../../platform/foundation/install-tree.ts';
import { type AppFrontmatter, patchSkillFrontmatter } from './app-files.ts';
import { APP_TYPE } from './identity.ts';

const SLUG_MAX = 40;

/** An id made of the name; empty when nothing of the name can stand in one. */
export function appSlug(name: string): string {
  return /[a-z0-9](?:.*[a-z0-9])?/.exec(name.toLowerCase().replace(/[^a-z0-9-]+/g, '-'))?.[0].slice(0, SLUG_MAX) ?? '';
}

function titleEnFrom(slug: string, title: string): string {
  if (/^[ -~]+$/.test(title) && /[A-Za-z]/.test(title)) return title;
  return slug
    .split('-')
    .filter(Boolean)
    .map((word) => word.charAt(0).toUpperCase() + word.slice(1))
    .join(' ');
}

export function skeletonFrontmatter(slug: string, title: string): AppFrontmatter {
  return {
    type: APP_TYPE,
    name: slug,
    title,
    'title-en': titleEnFrom(slug, title),
    icon: '🧩',
    description: `${title} — VovazoRE 应用，源码见 app.js，保存即上线。`,
    version: '0.1.0',
  };
}

export function appSkillTemplate(slug: string, title: string): string {
  const body = `# ${title}

A VovazoRE app. Its source is \`app.js\` in this folder; saving a file puts the change on the desktop.

## What it does

It is still the starter: a counter that is remembered, and a box for asking the agent. Replace this paragraph, and
\`description\` and \`icon\` above, with what the app becomes. The agent reads this file before it works on the app.

## Data

- \`count\` in \`os.storage\`: the counter's value.

## After a change

1. \`app check ${slug}\` with the \`ostrel\` tool, until it reports no problem and no warning.
2. \`app verify ${slug} --shot\`, which mounts the app, runs its \`selfTest\` and takes a screenshot to look at.
`;
  return patchSkillFrontmatter(body, skeletonFrontmatter(slug, title));
}

export function appJsTemplate(title: string): string {
  const safe = title
    .replace(/[`\\]/g, "'")
    .replaceAll('${', '$ {')
    .replace(/[\r\n\u2028\u2029]+/g, ' ')
    .replaceAll('"', '\\"');
  return readFileSync(assetFile('features/app-package/assets/skeleton.js'), 'utf8').replace(
    /('?)__TITLE__\1/g,
    (_, quoted) => (quoted ? `"${safe}"` : safe),
  );
}
