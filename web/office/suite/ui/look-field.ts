/*
 * Builds two drop-downs, for theme and language, and hands back their element together with an
 * `apply` that writes to the stores only what differs from the values shown at the start.
 */
import { h } from '../core/dom.ts';
import { languageOf } from '../page/head.ts';
import { N } from '../page/i18n.ts';
import { look } from '../page/look.ts';
import { field, select } from './fields.ts';
import { toast } from './toast.ts';

/** Look and language, for an app's options. `apply` takes over what was chosen. */
export function lookField(): { el: HTMLElement; apply: () => void } {
  const lang = languageOf(window);
  const looks = select(
    look.list().map(({ id, name }) => [id, name] as const),
    look.get(),
    undefined,
    { id: 'op-look' },
  );
  const languages = select(
    lang.list().map(({ id, name }) => [id, id === 'auto' ? N('Auto (as the browser)') : name] as const),
    lang.get(),
    undefined,
    { id: 'op-lang' },
  );
  // Read from the drop-downs themselves, so that one the user leaves alone compares equal in
  // `apply` and is not written.
  const [before, spoken] = [looks.value, languages.value];
  return {
    el: h('div', { class: 'col' }, field('Theme:', looks), field('Language:', languages)),
    apply: () => {
      if (looks.value !== before) look.set(looks.value);
      if (languages.value === spoken) return;
      lang.set(languages.value);
      toast('The new language is used in the windows you open from now on.');
    },
  };
}
