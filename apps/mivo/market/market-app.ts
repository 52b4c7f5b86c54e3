/*
 * Turns the market's untyped records into MarketApp and answers what to show of one. toMarketApp
 * fills each gap with an empty value, and the helpers rely on that: they choose with || and so
 * pass over an empty name, version or text to the next candidate.
 */
import { asList, asRecord, asText } from '../../../src/common/json.ts';

export interface Release {
  version: string;
  status: string;
  changelog: string;
}

/** An app as the market describes it. What it leaves out is empty. */
export interface MarketApp {
  id: string;
  nameZh: string;
  nameEn: string;
  title: string;
  summary: string;
  description: string;
  category: string;
  icon: string;
  logoDataUri: string;
  screenshotDataUris: string[];
  latestVersion: string;
  version: string;
  versions: Release[];
  publisher: string;
  minOstrel: string;
  changelog: string;
}

/** Only pictures that came with the record are shown: nothing is loaded from elsewhere. */
const dataImage = (value: unknown): string => (/^data:image\//i.test(asText(value)) ? asText(value) : '');

/**
 * toMarketApp copies just these as text. A text field added to MarketApp but not here fails the
 * type check there.
 */
const TEXT_FIELDS = [
  'id',
  'nameZh',
  'nameEn',
  'title',
  'summary',
  'description',
  'category',
  'icon',
  'latestVersion',
  'version',
  'publisher',
  'minOstrel',
  'changelog',
] as const;

export function toMarketApp(value: unknown): MarketApp {
  const record = asRecord(value);
  const texts = Object.fromEntries(TEXT_FIELDS.map((field) => [field, asText(record[field])]));
  return {
    ...(texts as Record<(typeof TEXT_FIELDS)[number], string>),
    logoDataUri: dataImage(record.logoDataUri),
    screenshotDataUris: asList(record.screenshotDataUris).map(dataImage).filter(Boolean),
    versions: asList(record.versions)
      .map(asRecord)
      .map((release) => ({
        version: asText(release.version),
        status: asText(release.status),
        changelog: asText(release.changelog),
      })),
  };
}

export function nameOf({ nameZh, nameEn, id }: MarketApp, lang: string): string {
  // The other language's name comes before the bare id: with only nameZh set, an English user sees
  // nameZh.
  return (lang === 'zh-CN' ? nameZh || nameEn : nameEn || nameZh) || id;
}

export const appBlurb = ({ summary, description }: MarketApp): string => summary || description;

export const verOf = ({ latestVersion, version }: MarketApp): string => latestVersion || version;

/** What is new in a version, or in the newest one when that isn't known. */
export function changelogOf({ versions, changelog }: MarketApp, wanted: string): string {
  // The fallback takes the first approved release in the order the market sent.
  const release =
    versions.find(({ version }) => version === wanted) ?? versions.find(({ status }) => status === 'approved');
  // A release without notes of its own falls back to the app's changelog, so the result can be
  // empty but is never undefined.
  return (release?.changelog || changelog).trim();
}
