/*
 * Builds one self-contained HTML page that tells the user how a login ended, and sends it as the
 * whole response. The caller supplies the HTTP status and the `ok` flag separately, and nothing
 * here compares them, so the two have to be chosen to agree. The language and the texts are
 * escaped on their way into the markup, while the style sheet goes in as it stands.
 */
import type { ServerResponse } from 'node:http';
import { escapeHtml } from '../../../common/escape-html.ts';
import type { I18n } from '../../../platform/foundation/i18n/i18n.ts';
import { sendBody } from '../http/answers.ts';
import { HTML_TYPE } from '../http/content-types.ts';

/**
 * Dark mode redefines just the colour variables. `--status` has no value here: the markup sets it
 * on `main`, and `.mark` uses it for the disc and its pale ring.
 */
const STYLE = `
:root { color-scheme: light dark; --page: #f3f4f7; --card: #fff; --line: #e1e4ea; --text: #1b1f26; --quiet: #59616e; }
@media (prefers-color-scheme: dark) {
  :root { --page: #14171c; --card: #1b1f26; --line: #2d333d; --text: #eceff4; --quiet: #a3abb8; }
}
body {
  display: grid; place-items: center; box-sizing: border-box; min-height: 100dvh; margin: 0; padding: 24px;
  background: var(--page); color: var(--text);
  font: 14px/1.6 system-ui, -apple-system, 'Segoe UI', 'PingFang SC', 'Microsoft YaHei', 'Noto Sans CJK SC', sans-serif;
}
main {
  box-sizing: border-box; width: 100%; max-width: 400px; padding: 40px 32px 28px; text-align: center;
  border: 1px solid var(--line); border-radius: 16px; background: var(--card); box-shadow: 0 12px 40px rgb(0 0 0 / 8%);
}
.mark {
  display: grid; place-items: center; width: 56px; height: 56px; margin: 0 auto 24px; border-radius: 50%;
  background: var(--status); box-shadow: 0 0 0 8px color-mix(in srgb, var(--status) 16%, transparent);
  color: #fff; font-size: 28px; font-weight: 600; line-height: 1;
}
h1 { margin: 0 0 8px; font-size: 20px; font-weight: 600; line-height: 1.3; }
p { margin: 0; color: var(--quiet); overflow-wrap: anywhere; }
footer { margin-top: 28px; color: var(--quiet); font-size: 12px; letter-spacing: 0.04em; }
`;

/** What the browser shows at the end of a login. It loads nothing and holds no credential. */
export function sendCallbackPage(
  res: ServerResponse,
  { t, language }: I18n,
  status: number,
  { ok, title, hint }: { ok: boolean; title: string; hint: string },
): void {
  // The empty `data:,` icon keeps the browser from requesting a favicon. Screen readers skip the
  // mark, so the title has to state the outcome in words.
  const page = `<!doctype html>
<html lang="${escapeHtml(language)}">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<title>${escapeHtml(t('web.setupBrowserPageTitle'))}</title>
<link rel="icon" href="data:,">
<style>${STYLE}</style>
</head>
<body>
<main style="--status: ${ok ? '#1a7f37' : '#b42318'}">
<div class="mark" aria-hidden="true">${ok ? '✓' : '!'}</div>
<h1>${escapeHtml(title)}</h1>
<p>${escapeHtml(hint)}</p>
<footer>VovazoRE</footer>
</main>
</body>
</html>
`;
  // After a login the desktop host rebuilds its server, and a connection kept alive would hold up the old one's close.
  sendBody(res, status, page, { 'Content-Type': HTML_TYPE, 'Cache-Control': 'no-store', Connection: 'close' });
}
