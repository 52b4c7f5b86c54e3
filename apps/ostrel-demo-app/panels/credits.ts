import type { Role } from '../texts/panel-texts.ts';

export interface Credit {
  name: string;
  ver: string;
  /** An SPDX identifier. */
  lic: string;
  /** Its home page; empty when it has none. */
  url: string;
  role: Role;
}
