/** Cosine similarity over the elements that both vectors have; 0 when either is all zeros. */
export function cosine(a: ArrayLike<number>, b: ArrayLike<number>): number {
  let dot = 0;
  let squaresA = 0;
  let squaresB = 0;
  for (let i = 0, length = Math.min(a.length, b.length); i < length; i++) {
    const x = a[i] ?? 0;
    const y = b[i] ?? 0;
    dot += x * y;
    squaresA += x * x;
    squaresB += y * y;
  }
  return squaresA && squaresB ? dot / Math.sqrt(squaresA * squaresB) : 0;
}

/** Scales the vector to unit length in place, so that comparing two takes only a dot product. */
export function normalize<Vector extends Float32Array | number[]>(vector: Vector): Vector {
  let squares = 0;
  for (const element of vector) squares += element * element;
  if (squares === 0) return vector;
  const length = Math.sqrt(squares);
  for (let i = 0; i < vector.length; i++) vector[i] = (vector[i] ?? 0) / length;
  return vector;
}
