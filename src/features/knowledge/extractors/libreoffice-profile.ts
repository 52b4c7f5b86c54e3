import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';

// Where no version has left its mark, LibreOffice tests for seconds whether it can draw, each time it starts.
const SETTINGS = `<?xml version="1.0" encoding="UTF-8"?>
<oor:items xmlns:oor="http://openoffice.org/2001/registry"><item oor:path="/org.openoffice.Setup/Product">
<prop oor:name="ooSetupLastVersion" oor:op="fuse"><value>999.0</value></prop></item></oor:items>
`;

// In a profile that another build has left, LibreOffice puts its extensions in order and then starts once more.
const BUILD = 'any';

/**
 * Makes a user profile for LibreOffice in `dir`, and gives the variables that make LibreOffice use it. The user's own may
 * be held by an open window.
 */
export async function libreOfficeProfile(dir: string): Promise<{ UserInstallation: string; buildid: string }> {
  await mkdir(join(dir, 'user', 'extensions'), { recursive: true });
  await writeFile(join(dir, 'user', 'registrymodifications.xcu'), SETTINGS);
  await writeFile(join(dir, 'user', 'extensions', 'buildid'), BUILD);
  return { UserInstallation: pathToFileURL(dir).href, buildid: BUILD };
}
