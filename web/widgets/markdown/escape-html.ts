export { escapeHtml, unescapeHtml } from '../../../src/common/escape-html.ts';
