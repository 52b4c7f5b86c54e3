/** Decodes a picture and gives it again as a JPEG, with nothing of the old file but its pixels. */
export default async function encodeJpeg({ data, quality }) {
  const source = await fetch(`data:image/jpeg;base64,${data}`);
  const picture = await createImageBitmap(await source.blob());
  const canvas = new OffscreenCanvas(picture.width, picture.height);
  canvas.getContext('2d', { alpha: false }).drawImage(picture, 0, 0);

  const reader = new FileReader();
  const read = new Promise((resolve) => reader.addEventListener('load', resolve));
  reader.readAsDataURL(await canvas.convertToBlob({ type: 'image/jpeg', quality }));
  await read;
  return reader.result.slice(reader.result.indexOf(',') + 1);
}
