/*
 * Tests how mentions survive the way from markup to text and back, how they follow edits, and when
 * an "@" starts a search. `draftOf` builds a draft from markup, and `edit` replays a change with
 * the caret written as "|". Most checks compare the resulting markup and the people mentioned,
 * which shows both where a mention stands and whom it means.
 */
import { describe, expect, it } from 'vitest';
import { everybody, MentionDraft, mentionQuery, type PlacedMention, readMarkup } from './MentionDraft';

/**
 * Two people share the name 王五, so only a known uid can tell them apart.
 */
const members = [
  { uid: 'zhang', name: '张三' },
  { uid: 'li', name: '李 四' },
  { uid: 'wang1', name: '王五' },
  { uid: 'wang2', name: '王五' },
];

/** "|" is the caret after the edit; mentions come as "@[name] " with the given people in order. */
function draftOf(markup: string, ...uids: string[]): MentionDraft {
  // The text goes in before the mentions are placed, since `place` keeps the current text. A
  // mention without a given uid is like one out of a stored draft.
  const { text, mentions } = readMarkup(markup);
  const draft = new MentionDraft();
  draft.edit(text, text.length);
  draft.place(mentions.map((mention, index): PlacedMention => ({ ...mention, uid: uids[index] })));
  return draft;
}

function edit(draft: MentionDraft, text: string): void {
  draft.edit(text.replace('|', ''), text.indexOf('|'));
}

// The columns are title, markup, uids, shown text and people mentioned. Without a uid a name must
// fit exactly one person: 王五 fits two and 赵六 none, so both mention nobody, yet their markup is
// kept.
it.each([
  ['a mention in the middle', '你好 @[张三] 在吗', ['zhang'], '你好 @张三 在吗', ['zhang']],
  ['a name with a blank', '@[李 四] 在吗', ['li'], '@李 四 在吗', ['li']],
  [
    'two people of one name, in order',
    '@[王五] 和@[王五] ',
    ['wang2', 'wang1'],
    '@王五 和@王五 ',
    ['wang2', 'wang1'],
  ],
  ['brackets that were typed', 'a[0] @某人 b[1] @[张三] ', ['zhang'], 'a[0] @某人 b[1] @张三 ', ['zhang']],
  ['a name that was only typed', '@张三 在吗', [], '@张三 在吗', []],
  ['a draft: the only one of that name', '@[李 四] @[张三] ', [], '@李 四 @张三 ', ['li', 'zhang']],
  ['a draft: one of two, or nobody any more', '@[王五] @[赵六] ', [], '@王五 @赵六 ', []],
  ['markup without its blank', '@[张三]在吗', [], '@[张三]在吗', []],
])('%s', (_, markup, uids, text, mentioned) => {
  const draft = draftOf(markup, ...uids);
  expect(draft.text).toBe(text);
  expect(draft.mentioned(members)).toEqual({ all: false, uids: mentioned });
  expect(draft.markup()).toBe(markup);
});

// Once everybody is mentioned the single uids are dropped, so zhang isn't listed. Without a uid,
// everybody is found by name like a member.
it('everybody stands for each of them, out of a draft too', () => {
  expect(draftOf('@[张三] @[所有人] ', 'zhang', everybody.uid).mentioned(members)).toEqual({
    all: true,
    uids: [],
  });
  expect(draftOf('@[所有人] ').mentioned(members)).toEqual({ all: true, uids: [] });
});

describe('while the text changes', () => {
  it.each([
    ['typing before them', '嗨|@王五 和@王五 ', '嗨@[王五] 和@[王五] ', ['wang1', 'wang2']],
    ['typing between them', '@王五 |x和@王五 ', '@[王五] x和@[王五] ', ['wang1', 'wang2']],
    ['a blank before the blank', '@王五 | 和@王五 ', '@[王五]  和@[王五] ', ['wang1', 'wang2']],
    ['deleting the first', '|和@王五 ', '和@[王五] ', ['wang2']],
    ['deleting the first up to the second', '|@王五 ', '@[王五] ', ['wang2']],
    ['deleting the blank of the first', '@王五|和@王五 ', '@王五和@[王五] ', ['wang2']],
    ['typing into the first name', '@王小|五 和@王五 ', '@王小五 和@[王五] ', ['wang2']],
    ['replacing everything', '好|', '好', []],
  ])('%s', (_, text, markup, mentioned) => {
    const draft = draftOf('@[王五] 和@[王五] ', 'wang1', 'wang2');
    edit(draft, text);
    expect(draft.markup()).toBe(markup);
    expect(draft.mentioned(members).uids).toEqual(mentioned);
  });

  // Losing the blank drops the mention, but the earlier text stays on record with it. Typing the
  // blank again is a plain edit, which doesn't consult that record; `restore` does.
  it('a mention is back when its deletion is undone, but not when its name is typed again', () => {
    const draft = draftOf('@[张三] ', 'zhang');
    edit(draft, '@张三|');
    edit(draft, '@张三 |');
    expect(draft.mentioned(members).uids).toEqual([]);
    draft.restore('@张三 ');
    expect(draft.mentioned(members).uids).toEqual(['zhang']);
  });
});

// The keyword ends at the caret, so "张|三" looks for "张". A blank or an apostrophe after the "@"
// ends the search, and the nearest "@" counts.
it.each([
  ['你好@|', 2, ''],
  ['你好@张|三', 2, '张'],
  ['@a@b|', 2, 'b'],
  ['@张 |', undefined, undefined],
  ["@it's|", undefined, undefined],
])('looks for somebody in "%s"', (text, start, keyword) => {
  const query = mentionQuery({ text: text.replace('|', ''), mentions: [] }, text.indexOf('|'));
  expect(query).toEqual(start === undefined ? undefined : { start, keyword });
});

// Caret 3 stands right behind the name, where the text alone would match. The mention placed at 0
// rules the search out.
it('looks for nobody at a mention that stands', () => {
  expect(mentionQuery(draftOf('@[张三] ', 'zhang'), 3)).toBeUndefined();
});
