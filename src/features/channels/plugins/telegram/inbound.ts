/*
 * Turns a raw Telegram message into something the channel can act on, and tells whether a group
 * message is meant for the bot. resolveInbound tries its sources in a fixed order, photo, other
 * files, structured notes and then plain text, and the first that yields something wins. Mentions
 * of the bot are found through the message's entities, both to recognise a call and to cut it from
 * the text. No state is kept between messages.
 */
import { asList, asRecord, asText, asTexts, isRecord, type JsonObject } from '../../../../common/json.ts';
import type { Translate } from '../../../../platform/foundation/i18n/i18n.ts';

type MediaKind = 'image' | 'file' | 'voice' | 'video' | 'audio' | 'animation' | 'sticker';

/** What a message brings: a file to fetch, a text that is ready, or something that nobody can read. */
export type Inbound =
  | { kind: MediaKind; fileId: string; fileName: string; caption: string }
  | { kind: 'note'; note: string; caption: string }
  | { kind: 'unsupported' };

interface Bot {
  id: unknown;
  username: string;
}

/** The members of a message that hold a file, in the order in which they count, with the usual name of each. */
const MEDIA: readonly (readonly [member: string, kind: MediaKind, name: string])[] = [
  ['animation', 'animation', 'animation.mp4'],
  ['document', 'file', ''],
  ['voice', 'voice', 'voice.ogg'],
  ['video', 'video', 'video.mp4'],
  ['video_note', 'video', 'video_note.mp4'],
  ['audio', 'audio', 'audio.mp3'],
  ['sticker', 'sticker', 'sticker.webp'],
];

/** The names that a message calls. */
function mentionsIn(message: JsonObject, text: string): string[] {
  return [...asList(message.entities), ...asList(message.caption_entities)]
    .map(asRecord)
    .filter(({ type }) => type === 'mention')
    .map(({ offset, length }) => text.substr(Number(offset), Number(length)));
}

/**
 * Without the first check, a bot with no username would match a bare "@".
 */
const isName = (mention: string, { username }: Bot) =>
  username !== '' && mention.toLowerCase() === `@${username.toLowerCase()}`;

/** Whether a group's message mentions the bot, or answers it. */
export function isForBot(message: JsonObject, bot: Bot): boolean {
  const answered = asRecord(asRecord(message.reply_to_message).from).id;
  // The undefined check keeps a message that answers nobody from matching a bot whose id is
  // undefined.
  if (answered !== undefined && answered === bot.id) return true;
  const text = asText(message.text) || asText(message.caption);
  return mentionsIn(message, text).some((mention) => isName(mention, bot));
}

/** Whether somebody else wrote it. Older servers only give the date. */
export const isForwarded = ({ forward_origin: origin, forward_date: date }: JsonObject): boolean =>
  origin !== undefined || date !== undefined;

function withoutBot(text: string, message: JsonObject, bot: Bot | undefined): string {
  const own = bot ? mentionsIn(message, text).filter((mention) => isName(mention, bot)) : [];
  return own.reduce((rest, mention) => rest.replace(mention, ''), text).trim();
}

function fileNameOf(kind: MediaKind, media: JsonObject, usual: string): string {
  // An audio with performer "X" and title "Y" is called "X - Y", even if it has a file name.
  const title = kind === 'audio' ? asTexts([media.performer, media.title]).join(' - ') : '';
  return title || asText(media.file_name) || usual;
}

function locationNote(location: unknown, venue: JsonObject, t: Translate): string {
  const { latitude, longitude } = asRecord(location);
  const [title, address] = [asText(venue.title), asText(venue.address)];
  // Without a title the place is empty, even when there is an address.
  const place = title && `（${title}${address && `，${address}`}）`;
  return t('plugins.locationReceived', { lat: asText(latitude), lon: asText(longitude), place });
}

function noteOf(message: JsonObject, t: Translate): string {
  const { venue, location, contact, poll } = message;
  // Must come before the location, since a venue message can carry both and only the venue has
  // title and address.
  if (isRecord(venue)) return locationNote(venue.location, venue, t);
  if (isRecord(location)) return locationNote(location, {}, t);
  if (isRecord(contact)) {
    const name = asTexts([contact.first_name, contact.last_name]).join(' ') || '?';
    return t('plugins.contactReceived', { name, phone: asText(contact.phone_number) });
  }
  if (!isRecord(poll)) return '';
  const options = asList(poll.options).map((option) => asText(asRecord(option).text));
  return t('plugins.pollReceived', { question: asText(poll.question), options: options.join(' | ') });
}

/** Nothing for service messages, and for those that only call the bot. */
export function resolveInbound(message: JsonObject, bot: Bot | undefined, t: Translate): Inbound | undefined {
  const caption = withoutBot(asText(message.caption), message, bot);
  // The list holds one picture in several sizes; the last entry is taken.
  const photo = asRecord(asList(message.photo).at(-1));
  if (photo.file_id) return { kind: 'image', fileId: asText(photo.file_id), fileName: '', caption };
  for (const [member, kind, usual] of MEDIA) {
    const media = asRecord(message[member]);
    const fileId = asText(media.file_id);
    if (fileId) return { kind, fileId, fileName: fileNameOf(kind, media, usual), caption };
  }
  const note = noteOf(message, t);
  if (note) return { kind: 'note', note, caption };
  const text = withoutBot(asText(message.text), message, bot);
  // A text that was only a mention is empty by now. A caption used as the note is not returned a
  // second time as caption.
  if (text || caption) return { kind: 'note', note: text || caption, caption: '' };
  // Presence alone counts, so an empty dice object is unsupported too.
  const isUnreadable = ['dice', 'game', 'invoice', 'successful_payment'].some((member) => member in message);
  return isUnreadable ? { kind: 'unsupported' } : undefined;
}
