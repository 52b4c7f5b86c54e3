/** A folder with a `SKILL.md`: a skill or, with an `app.js`, possibly an app. */
export interface SkillRecord {
  /** From the front matter, else the folder's name. */
  name: string;
  title: string;
  version: string;
  description: string;
  /** "ostrel-app" marks an app. */
  type: string;
  category: string;
  system: boolean;
  hasAppJs: boolean;
  /** The `SKILL.md`. */
  path: string;
  /** Stands for its text. */
  digest: string;
  dir: string;
  /** The directory that it was found in, as the directory list gave it. */
  sourceDir: string;
}
