import { escapeHtml } from '../../../src/common/escape-html.ts';
import sheet from '../styles/export.css?inline';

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
<main class="doc">${withoutAccessTokens(bodyHtml)}</main>
</body>
</html>
`;
}

/** The addresses of workspace files carry the access token, which must not leave in a file that is passed around. */
function withoutAccessTokens(html: string): string {
  // The content of a template is inert, so parsing fetches none of the images.
  const template = document.createElement('template');
  template.innerHTML = html;
  for (const element of template.content.querySelectorAll('[src], [href]')) {
    const attribute = element.hasAttribute('src') ? 'src' : 'href';
    const url = URL.parse(element.getAttribute(attribute) ?? '', document.baseURI);
    if (url?.origin !== location.origin) continue;
    url.searchParams.delete('token');
    element.setAttribute(attribute, url.href);
  }
  return template.innerHTML;
}
