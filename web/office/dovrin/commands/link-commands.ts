/*
 * Registers the commands that set and remove links, and asks for a link's target in a dialog. Both
 * work on whatever is active: the selected text while text is being edited, otherwise the selected
 * objects. The link found there fills the dialog, whose OK button hands a new link to the same
 * function that removal calls with undefined.
 */
import { h } from '../../suite/core/dom.ts';
import { linkAddress } from '../../suite/core/link-address.ts';
import { changeObjects } from '../../suite/drawing/edit/records.ts';
import type { DrawingObject, Link } from '../../suite/drawing/model.ts';
import { isCaret } from '../../suite/drawing/text/changes.ts';
import { edited, editedFrom } from '../../suite/source/origins.ts';
import { t } from '../../suite/page/i18n.ts';
import { cmd } from '../../suite/ui/commands.ts';
import { dialog } from '../../suite/ui/dialog.ts';
import { field, radio, select } from '../../suite/ui/fields.ts';
import { slideOfLink } from '../model/deck.ts';
import type { Presentation } from '../model/presentation.ts';
import { titleOf } from '../slide/prompts.ts';
import type { SlideEditor } from '../slide/slide-editor.ts';
import type { TextFormat } from '../slide/text-format.ts';

/** Places that lie elsewhere on each slide. */
const JUMPS = [
  ['nextslide', 'Next slide'],
  ['previousslide', 'Previous slide'],
  ['firstslide', 'First slide'],
  ['lastslide', 'Last slide'],
  ['lastslideviewed', 'Last slide viewed'],
  ['endshow', 'End of the show'],
] as const;
/**
 * Marks an old target that matches no entry in the list, so it must differ from the slide keys and
 * the jump actions.
 */
const OTHER = 'other';
const TO_SLIDE = 'ppaction://hlinksldjump';
const TO_PLACE = 'ppaction://hlinkshowjump?jump=';

/** Links of selected text, or of selected objects. */
export function addLinkCommands(presentation: Presentation, editor: SlideEditor, format: TextFormat): void {
  const { objects, text } = editor;
  // A mere caret does not count, as it holds no text that could carry a link.
  const inText = () => {
    const selection = text.getSel();
    return text.active() && selection !== null && !isCaret(selection);
  };
  // The first link found speaks for the whole selection, even when its parts have different ones.
  const here = (): Link | undefined =>
    text.active()
      ? format.looks().find(({ run }) => run.link)?.run.link
      : objects.selection.find(({ link }) => link)?.link;

  function put(link: Link | undefined): void {
    const label = link ? 'Link' : 'Remove Link';
    if (text.active()) {
      format.format(label, { link });
      return;
    }
    // Removal leaves the key out instead of setting it to undefined, and passes the old object
    // along with the new one.
    const change = (object: DrawingObject): DrawingObject => {
      if (link) return edited(object, { link });
      const { link: _, ...rest } = object;
      return editedFrom(rest as DrawingObject, object);
    };
    objects.commit(label, changeObjects(editor.list, objects.ids, change));
  }

  cmd('hyperlink', {
    label: '&Link...',
    icon: 'link',
    key: 'Ctrl+K',
    enabled: () => !presentation.readOnly && (inText() || (!text.active() && objects.ids.size > 0)),
    run: () => askForLink(presentation, here(), put),
  });
  cmd('removeLink', {
    label: 'Remo&ve Link',
    enabled: () => !presentation.readOnly && here() !== undefined,
    run: () => put(undefined),
  });
}

function askForLink({ deck }: Presentation, old: Link | undefined, put: (link: Link | undefined) => void): void {
  const { slides } = deck;
  // Values are jump actions or slide keys, and apply tells them apart by the prefix. A third slide
  // without a title reads "3. Slide 3".
  const places = [
    ...JUMPS.map(([jump, label]) => [TO_PLACE + jump, t(label)] as const),
    ...slides.map(
      ({ key, content }, i) => [key, `${i + 1}. ${titleOf(content().objects) || t('Slide {0}', i + 1)}`] as const,
    ),
  ];
  const target = slideOfLink(slides, old?.part);
  // A link without a URL counts as a place. With no link at all, the dialog starts at the web
  // address.
  const isPlace = old !== undefined && !old.url;
  const known = target?.key ?? old?.action;
  // What other programs can do besides stays, unless the user wants something else.
  const isOther = isPlace && !places.some(([value]) => value === known);
  if (isOther) places.unshift([OTHER, t('As it is')]);
  const toPage = radio('link-kind', 'A &web page or mail address', !isPlace);
  const toPlace = radio('link-kind', 'A &place in this presentation', isPlace);
  const address = h('input', { type: 'text', class: 'wide', 'aria-label': 'Address', translate: 'no' });
  address.value = old?.url ?? '';
  // Choosing a place or typing an address also switches the radio button, because apply goes by
  // that button alone to decide which of the two counts.
  const choose = () => (toPlace.input.checked = true);
  const place = select(places, isOther ? OTHER : (known ?? slides[0]?.key), choose, { translate: 'no' });
  place.ariaLabel = t('Place');
  address.addEventListener('input', () => (toPage.input.checked = true));
  const tip = h('input', { type: 'text', class: 'wide', id: 'link-tip', translate: 'no' });
  tip.value = old?.tip ?? '';

  function apply(): void {
    const typed = address.value.trim();
    const { sound, endsSounds } = old ?? {};
    // Sounds, which the dialog does not show, carry over from the old link. A cleared tip is left
    // out here, and where the old link is spread below, tip: undefined wipes its former tip first.
    const more = { ...(tip.value && { tip: tip.value }), ...(sound && { sound }), ...(endsSounds && { endsSounds }) };
    if (toPage.input.checked) {
      const { action } = old ?? {};
      // An address left as it was keeps its spelling and its action; a changed one goes through
      // linkAddress and drops the action. With nothing typed, put is not called and the old link
      // stays.
      if (typed && typed === old?.url) put({ url: typed, ...(action && { action }), ...more });
      else if (typed) put({ url: linkAddress(typed), ...more });
    } else if (place.value === OTHER) put({ ...old, tip: undefined, ...more });
    else if (place.value.startsWith(TO_PLACE)) put({ action: place.value, ...more });
    else put({ part: place.value, action: TO_SLIDE, ...more });
  }
  dialog({
    title: 'Link',
    width: 440,
    body: h(
      'div',
      null,
      toPage,
      h('div', { class: 'indented' }, address),
      toPlace,
      h('div', { class: 'indented' }, place),
      field('&Tip:', tip),
    ),
    focus: address,
    buttons: [
      { label: 'OK', primary: true, onClick: apply },
      { label: 'Cancel', cancel: true },
    ],
  });
}
