/**
 * Gives the contents of a blob, or a loaded image, as a promise. The data URL and the image wrap
 * load and error events, so that a failure rejects instead of leaving the caller waiting.
 */
export function readAsArrayBuffer(blob: Blob): Promise<ArrayBuffer> {
  return blob.arrayBuffer();
}

export function readAsText(blob: Blob): Promise<string> {
  return blob.text();
}

export function blobToDataURL(blob: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    // The type of result also admits an ArrayBuffer and null, though readAsDataURL leaves a string
    // here.
    reader.addEventListener('load', () => resolve(String(reader.result)));
    reader.addEventListener('error', () => reject(reader.error ?? new Error('the file could not be read')));
    reader.readAsDataURL(blob);
  });
}

export function loadImage(url: string): Promise<HTMLImageElement> {
  return new Promise((resolve, reject) => {
    const image = new Image();
    image.addEventListener('load', () => resolve(image));
    image.addEventListener('error', () => reject(new Error('image load failed')));
    image.src = url;
  });
}
