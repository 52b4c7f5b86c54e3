/** The image as PNG, the one format that every clipboard takes. */
export async function blobToPngBlob(blob: Blob): Promise<Blob> {
  if (blob.type === 'image/png') return blob;
  const image = new Image();
  image.src = URL.createObjectURL(blob);
  try {
    await image.decode();
    const canvas = new OffscreenCanvas(image.naturalWidth || image.width, image.naturalHeight || image.height);
    const context = canvas.getContext('2d');
    if (!context) throw new Error('no 2D context');
    context.drawImage(image, 0, 0, canvas.width, canvas.height);
    return await canvas.convertToBlob({ type: 'image/png' });
  } finally {
    // This runs on failure too, since an object URL keeps its blob in memory until it is revoked.
    // It must wait until the image has been decoded and drawn.
    URL.revokeObjectURL(image.src);
  }
}
