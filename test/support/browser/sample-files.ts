/** A 3D model of one triangle, far from the origin. */
export function glb(): Buffer {
  // Three corners of three 4-byte floats make the 36 bytes that the JSON declares, and their
  // extremes are its `min` and `max`.
  const corners = Buffer.from(new Float32Array([900, 0, 0, 950, 0, 0, 925, 50, 0]).buffer);
  const json = JSON.stringify({
    asset: { version: '2.0' },
    scenes: [{ nodes: [0] }],
    nodes: [{ mesh: 0 }],
    meshes: [{ primitives: [{ attributes: { POSITION: 0 } }] }],
    accessors: [{ bufferView: 0, componentType: 5126, count: 3, type: 'VEC3', min: [900, 0, 0], max: [950, 50, 0] }],
    bufferViews: [{ buffer: 0, byteLength: 36 }],
    buffers: [{ byteLength: 36 }],
  }).padEnd(512);
  const word = (value: number) => Buffer.from(new Uint32Array([value]).buffer);
  // The total counts a 12-byte header, two 8-byte chunk headers and both chunks: 28 + 512 + 36 =
  // 576.
  const parts = ['glTF', word(2), word(28 + 512 + 36), word(512), 'JSON', json, word(36), 'BIN\0', corners];
  return Buffer.concat(parts.map((part) => Buffer.from(part)));
}
