import type { IconName } from '../../../web/widgets/icons/icons.ts';

/** The icons that a tag can take, beside any emoji. */
export const ICON_CHOICES = [
  'tag',
  'bookmark',
  'star',
  'flag',
  'hash',
  'layers',
  'book',
  'code',
  'zap',
  'heart',
  'lightbulb',
  'package',
  'compass',
  'database',
  'rocket',
  'leaf',
  'gear',
  'shield',
  'globe',
  'briefcase',
  'terminal',
  'bug',
  'beaker',
  'brain',
  'calendar',
  'clock',
  'coffee',
  'cpu',
  'doc',
  'fileCode',
  'image',
  'music',
  'video',
  'mail',
  'map',
  'pieChart',
  'target',
  'trophy',
  'users',
  'wrench',
] as const satisfies readonly IconName[];

/** A tag's icon: one of the names above, or an emoji. Anything else is shown as a tag. */
export function tagIcon(icon: string): string {
  const isChoice = ICON_CHOICES.some((choice) => choice === icon);
  return isChoice || /^[^\w\s'"&<>]{1,4}$/.test(icon) ? icon : 'tag';
}
