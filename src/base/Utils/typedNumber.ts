/** A number as it was typed: a Chinese keyboard may give other digits, and another point, which must not get lost. */
export const typedNumber = (text: string) => text.normalize('NFKC').replace('。', '.');
