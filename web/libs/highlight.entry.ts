/*
 * Adds further languages to highlight.js's common set and exports that same instance. The property
 * names in the list serve as the names under which the languages are registered, so renaming an
 * import changes them.
 */
import hljs from 'highlight.js/lib/common';
import dart from 'highlight.js/lib/languages/dart';
import dockerfile from 'highlight.js/lib/languages/dockerfile';
import dos from 'highlight.js/lib/languages/dos';
import http from 'highlight.js/lib/languages/http';
import latex from 'highlight.js/lib/languages/latex';
import nginx from 'highlight.js/lib/languages/nginx';
import powershell from 'highlight.js/lib/languages/powershell';
import scala from 'highlight.js/lib/languages/scala';

for (const [name, language] of Object.entries({ dart, dockerfile, dos, http, latex, nginx, powershell, scala })) {
  hljs.registerLanguage(name, language);
}

export default hljs;
