import type { OfficePage, Suite } from '../contract.ts';
import type { CorvelPage } from './corvel.ts';
import type { DovrinPage } from './dovrin.ts';
import type { WrennalPage } from './wrennal.ts';

export type AnyPage = WrennalPage | CorvelPage | DovrinPage;

/** A frame's window once its page has run. */
export interface OfficeWindow<Page extends OfficePage = AnyPage> extends Window {
  L: Page;
  MO: Suite;
}
