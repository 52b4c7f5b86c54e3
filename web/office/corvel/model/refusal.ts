/** Why something can't be done to cells, in words for the user. Thrown within a step, it takes that back. */
export class Refusal extends Error {}
