import { escapeHtml } from '../../../src/common/escape-html.ts';
import { dropAccessTokens } from '../../../web/widgets/access-tokens.ts';
import sheet from '../styles/export.css?inline';

/** The heading of a message ends in its time. */
const MESSAGE_TIME = /\d{4}-\d\d-\d\dT[\d:.]+Z$/;

/** A page that needs nothing but itself: its styles are inline, and it has no script. */
export function buildExportHtml(title: string, bodyHtml: string, language: string): string {
  return `<!doctype html>
<html lang="${language === 'zh-CN' ? 'zh-CN' : 'en'}">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<title>${escapeHtml(title)}</title>
<style>${sheet}</style>
</head>
<body>
<main class="doc">${forReaders(bodyHtml)}</main>
</body>
</html>
`;
}

function forReaders(html: string): string {
  // The content of a template is inert, so parsing fetches none of the images.
  const template = document.createElement('template');
  template.innerHTML = html;
  dropAccessTokens(template.content);
  demoteOwnHeadings(template.content);
  return template.innerHTML;
}

/** A heading inside a message would otherwise look like the beginning of the next message. */
function demoteOwnHeadings(page: DocumentFragment): void {
  for (const heading of page.querySelectorAll('h2')) {
    if (MESSAGE_TIME.test(heading.textContent)) continue;
    const lower = document.createElement('h3');
    lower.append(...heading.childNodes);
    heading.replaceWith(lower);
  }
}
