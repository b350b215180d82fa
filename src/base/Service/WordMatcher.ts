/** A tree of words by their letters. */
class Branch {
  readonly next = new Map<string, Branch>();
  endsWord = false;
}

/** What people put between the letters of a word to get it past a filter. */
const SKIPPED = /[\s\p{P}\p{Cf}$+<=>^`|~￥]/u;

function addWord(root: Branch, letters: string[]): void {
  let branch = root;
  for (const letter of letters) {
    const next = branch.next.get(letter) ?? new Branch();
    branch.next.set(letter, next);
    branch = next;
  }
  branch.endsWord = true;
}

/** Masks every word of the tree that stands in these letters; `places` are the letters' places in the text. */
function maskWords(root: Branch, letters: string[], places: number[], masked: string[]): boolean {
  let found = false;
  for (let start = 0; start < letters.length; start++) {
    let branch = root.next.get(letters[start]);
    let wordEnd = start;
    for (let at = start + 1; branch; at++) {
      if (branch.endsWord) wordEnd = at;
      branch = branch.next.get(letters[at]);
    }
    for (let at = start; at < wordEnd; at++) masked[places[at]] = '*';
    found ||= wordEnd > start;
  }
  return found;
}

/**
 * Masks listed words in texts, whatever their case and whatever blanks and signs stand between their letters.
 * A word that has signs itself ("1.5", "c++") matches only as it is written: without them it would be another.
 */
export class WordMatcher {
  private readonly words = new Branch();
  private readonly wordsWithSigns = new Branch();

  add(word: string): void {
    const letters = [...word.trim()].map((letter) => letter.toLowerCase());
    if (letters.length === 0) return;
    const withoutBlanks = letters.filter((letter) => !/\s/.test(letter));
    if (withoutBlanks.some((letter) => SKIPPED.test(letter))) addWord(this.wordsWithSigns, letters);
    else addWord(this.words, withoutBlanks);
  }

  /** The text with each letter of a listed word as "*". */
  mask(text: string): string {
    if (this.words.next.size === 0 && this.wordsWithSigns.next.size === 0) return text;
    const characters = [...text];
    const letters = characters.map((character) => character.toLowerCase());
    const places = [...letters.keys()];
    const lettersOnly = places.filter((place) => !SKIPPED.test(letters[place]));
    const found = [
      maskWords(this.wordsWithSigns, letters, places, characters),
      maskWords(
        this.words,
        lettersOnly.map((place) => letters[place]),
        lettersOnly,
        characters,
      ),
    ];
    return found.includes(true) ? characters.join('') : text;
  }
}
