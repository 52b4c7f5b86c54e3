import { officeHost } from '../../config.ts';
import { filesAddress, workspacePath } from '../images.ts';

/**
 * Shows the pictures of the workspace. Their address in the document carries no access token, as that is anew at each
 * start; the one with the token goes where the library doesn't save it.
 */
export function showWorkspacePictures(root: Element): void {
  for (const picture of root.querySelectorAll('img')) {
    const src = picture.getAttribute('src') ?? '';
    const url = URL.parse(src, location.href);
    const path = url?.origin === location.origin ? workspacePath(src) : '';
    if (!path) continue;
    const address = officeHost().fileUrl?.(path);
    if (address && picture.getAttribute('srcset') !== address) picture.srcset = address;
    if (src !== filesAddress(path)) picture.setAttribute('src', filesAddress(path));
  }
}
