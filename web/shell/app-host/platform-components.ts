/*
 * Builds one map from tag names to components and registers it with a Vue app, together with the
 * lookup that turns icon names into SVG. The chat components get a mention search that works
 * through `invokeTool`, the office ones load on demand, and the preview is handed its rendering
 * helpers.
 */
import type { App, Component } from 'vue';
import { chatComponents } from '../../chat/components.ts';
import { resolveUiLanguage, translate } from '../../core/i18n/translate.ts';
import { invokeTool } from '../../services/agent/invoke.ts';
import { fileUrl, rawUrl } from '../../services/files/file-urls.ts';
import { renderMd } from '../../services/markdown/render-md.ts';
import { typesetEl } from '../../services/typeset/typeset.ts';
import { ICON_SOURCE } from '../../widgets/icons/icon-source.ts';
import { iconSvg } from '../../widgets/icons/icon-svg.ts';
import { createPreviewViewComponent } from '../../widgets/preview/preview-component.ts';
import { themedLib } from '../api/library-members.ts';
import { createOsMentionSearch } from '../api/mention-search.ts';
import { officeComponents } from './office-components.ts';

let components: Record<string, Component> | undefined;

/** Lets the templates of `app` use the platform's components, such as `<ostrel-file-preview>`, and its icons. */
export function registerPlatformComponents(app: App): void {
  // Built at the first registration and kept, so a second app gets the same component objects and
  // not a new set.
  components ??= defineComponents();
  for (const [name, component] of Object.entries(components)) app.component(name, component);
  // A name without an icon gives an empty string, so whoever injects the lookup need not handle
  // null.
  app.provide(ICON_SOURCE, (name) => iconSvg(name) ?? '');
}

function defineComponents(): Record<string, Component> {
  const rendering = { t: translate, lang: resolveUiLanguage, md: renderMd, typeset: typesetEl, fileUrl };
  return {
    ...chatComponents(createOsMentionSearch(invokeTool)),
    ...officeComponents(),
    OstrelFilePreview: createPreviewViewComponent({ ...rendering, rawUrl, lib: themedLib }),
  };
}
