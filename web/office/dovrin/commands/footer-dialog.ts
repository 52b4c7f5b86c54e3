/*
 * Shows a dialog for the date, slide number and footer of slides. It opens with what the current
 * slide has, and the controls themselves hold the state until a button is pressed. Then apply
 * reads them into one record and sets it on the current slide or on all slides, as a single
 * change.
 */
import { DATE_FORMATS, fmtDate } from '../../suite/core/date-fields.ts';
import { h } from '../../suite/core/dom.ts';
import { cmd } from '../../suite/ui/commands.ts';
import { dialog } from '../../suite/ui/dialog.ts';
import { check, radio } from '../../suite/ui/fields.ts';
import { type Footers, footersOf, isTitleSlide, setFooters } from '../model/footers.ts';
import type { Presentation } from '../model/presentation.ts';

export function addFooterCommand(presentation: Presentation): void {
  cmd('headerFooter', {
    label: '&Header and Footer...',
    icon: 'headerFooter',
    keys: 'date slide number footer',
    enabled: () => presentation.slide !== undefined,
    run: () => openFooters(presentation),
  });
}

function openFooters(presentation: Presentation): void {
  const { slide } = presentation;
  if (!slide) return;
  const now = footersOf(slide);
  // A date is either fixed text or a field that names a format. Undefined here stands for an
  // updating date or none at all, and both start with "Update automatically" chosen.
  const fixed = now.date && 'text' in now.date ? now.date.text : undefined;
  const format = h(
    'select',
    null,
    DATE_FORMATS.map((id) => h('option', { value: id, translate: 'no' }, fmtDate(new Date(), id))),
  );
  // With no field to show, the list stays on its first format.
  if (now.date && 'field' in now.date) format.value = now.date.field;
  const text = h('input', { type: 'text', value: fixed ?? '', 'aria-label': 'Date' });
  const footer = h('input', { type: 'text', class: 'wide', value: now.footer ?? '', 'aria-label': 'Footer' });
  const date = check('&Date', now.date !== undefined);
  const automatic = radio('date-kind', '&Update automatically', fixed === undefined);
  const still = radio('date-kind', 'Fi&xed', fixed !== undefined);
  const number = check('Slide &number', now.number);
  const hasFooter = check('&Footer', now.footer !== undefined);
  const skipTitles = check("Don't show on &title slides", false);
  // Typing a date says that it is to be fixed, so the choice follows along.
  text.addEventListener('input', () => (still.input.checked = true));
  footer.addEventListener('input', () => (hasFooter.input.checked = true));

  function apply(toAll: boolean): void {
    // What isn't ticked is left out of the record rather than set to false. With Date ticked,
    // "Fixed" chosen and "1 May" typed, and nothing else ticked, this is { date: { text: '1 May' }
    // }.
    const chosen: Footers = {
      ...(date.input.checked && { date: still.input.checked ? { text: text.value } : { field: format.value } }),
      ...(number.input.checked && { number: true }),
      ...(hasFooter.input.checked && { footer: footer.value }),
    };
    presentation.change('Header and Footer', (deck) => {
      // Compared by key, because the slide was taken when the dialog opened and the deck may hold
      // another object for it by now.
      const slides = toAll ? deck.slides : deck.slides.filter(({ key }) => key === slide?.key);
      // `bare` holds the title slides to be skipped and is empty unless the box is ticked; `full`
      // holds all slides concerned, title slides included.
      const [bare, full] = [slides.filter((one) => skipTitles.input.checked && isTitleSlide(deck, one)), slides].map(
        (list) => new Set(list.map(({ key }) => key)),
      );
      // The order matters: the choice goes to all of them first, and then the title slides get an
      // empty one. Of slides 1 to 3 with a title slide first, all three are set and then 1 is
      // emptied. The other way round, the title slide would end up with the footers.
      return setFooters(setFooters(deck, full ?? new Set(), chosen), bare ?? new Set(), {});
    });
  }
  const body = h(
    'div',
    null,
    date,
    h('div', { class: 'indented' }, automatic, format, still, text),
    number,
    hasFooter,
    h('div', { class: 'indented' }, footer),
    skipTitles,
  );
  dialog({
    title: 'Header and Footer',
    width: 420,
    body,
    buttons: [
      { label: 'Apply to A&ll', primary: true, onClick: () => apply(true) },
      { label: '&Apply', onClick: () => apply(false) },
      { label: 'Cancel', cancel: true },
    ],
  });
}
