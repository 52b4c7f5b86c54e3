import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';

// Where no version has left its mark, LibreOffice tests for seconds whether it can draw, each time it starts.
const SETTINGS = `<?xml version="1.0" encoding="UTF-8"?>
<oor:items xmlns:oor="http://openoffice.org/2001/registry"><item oor:path="/org.openoffice.Setup/Product">
<prop oor:name="ooSetupLastVersion" oor:op="fuse"><value>999.0</value></prop></item></oor:items>
`;

/**
 * Makes a user profile for LibreOffice in `dir`, and gives the variables that make LibreOffice use it. The user's own may
 * be held by an open window.
 */
export async function libreOfficeProfile(dir: string): Promise<{ UserInstallation: string }> {
  await mkdir(join(dir, 'user'), { recursive: true });
  await writeFile(join(dir, 'user', 'registrymodifications.xcu'), SETTINGS);
  return { UserInstallation: pathToFileURL(dir).href };
}
