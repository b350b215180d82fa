/*
 * Turns stored types of top cards into drafts for the editor and back, and holds the rules a draft
 * must keep. topCardTypeFields doesn't check anything, so isTopCardDraftValid has to come first.
 * Weights are decimal strings throughout and are compared by value, not by spelling.
 */
import { sha256 } from '@noble/hashes/sha2.js';
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js';
import { parseHundredths } from '../../../base/Utils/hundredths';
import type {
  HallSettingsOptions,
  HallTaskAssignment,
  HallTopCardSkin,
  HallTopCardType,
  HallTopCardTypeFields,
} from '../../core/records/settings';
import { formatTwoDecimals } from '../kit/rules';

/** The built-in types of a group, in order; their ids are made from group and kind. */
const TOP_CARD_TYPE_KINDS = [
  'newcomer',
  'charm',
  'lights_out',
  'all_mic',
  'daily_rank',
  'weekly_rank',
  'active',
];

/** What the editor holds; a number that can't be read is "". */
export interface TopCardTypeDraft {
  name: string;
  appearance: string;
  effectSkinId: string;
  /** Known once one was chosen. */
  effectSkin?: HallTopCardSkin;
  amount: number | '';
  weight: string;
  validDays: number | '';
  enabled: boolean;
  sortOrder: number | '';
}

export function topCardTypeDraft(
  type: Partial<HallTopCardType> | undefined,
  defaultWeight: string,
): TopCardTypeDraft {
  // Defaults fill only what is missing or null: a stored amount of 0, an empty name or enabled set
  // to false stays as it is.
  return {
    name: type?.name ?? '',
    appearance: type?.appearance ?? 'navy',
    effectSkinId: type?.effect_skin_id ?? '',
    amount: type?.amount ?? 1,
    weight: type?.weight ?? defaultWeight,
    validDays: type?.valid_days ?? 7,
    enabled: type?.enabled ?? true,
    sortOrder: type?.sort_order ?? 0,
  };
}

/** What is stored of a draft. */
export function topCardTypeFields(draft: TopCardTypeDraft): HallTopCardTypeFields {
  // Number("") is 0, so an empty field that got this far would be stored as 0.
  return {
    name: draft.name.trim(),
    appearance: draft.appearance,
    effect_skin_id: draft.effectSkinId,
    amount: Number(draft.amount),
    weight: formatTwoDecimals(draft.weight),
    valid_days: Number(draft.validDays),
    enabled: draft.enabled,
    sort_order: Number(draft.sortOrder),
  };
}

/** The weights to choose from: the lineup's task values. */
export function taskWeights({ items }: HallTaskAssignment): string[] {
  // toSorted makes a copy, which leaves the lineup's own order alone; equal sort_order values are
  // settled by the key.
  return items
    .filter(({ enabled }) => enabled)
    .toSorted((a, b) => a.sort_order - b.sort_order || a.key.localeCompare(b.key))
    .map(({ value }) => formatTwoDecimals(value));
}

/** 5.00 as "5", 0.50 as "0.5". */
export function plainNumberText(value: string): string {
  // Blank text is returned as it is, because Number would make it 0.
  return value.trim() && Number.isFinite(Number(value)) ? String(Number(value)) : value;
}

export function isSameWeight(a: string, b: string): boolean {
  // Text that can't be read parses to null, and without the first check two such weights would
  // count as the same.
  return parseHundredths(a) !== null && parseHundredths(a) === parseHundredths(b);
}

/** Only newcomers' cards may be animated. A built-in type is known by its id, any other by its name. */
export function isNewcomerTopCardType(groupNo: string, typeId: string | undefined, name: string): boolean {
  // The id is a fixed prefix and the first 32 hex digits of the hash of "group|kind", so the same
  // kind has another id in each group.
  const builtIn = TOP_CARD_TYPE_KINDS.find(
    (kind) => typeId === `top_default_${bytesToHex(sha256(utf8ToBytes(`${groupNo}|${kind}`))).slice(0, 32)}`,
  );
  // A built-in id settles it whatever the name says, so renaming such a type changes nothing.
  if (groupNo && typeId && builtIn) return builtIn === 'newcomer';
  const plain = name.replace(/\s/g, '');
  // The longest ending is tried first and only one is cut: "新人置顶卡" leaves "新人", whereas cutting
  // "卡" first would leave "新人置顶". A name that is nothing but an ending stays whole.
  const ending = ['置顶卡', '置顶', '卡'].find((end) => plain.endsWith(end) && plain.length > end.length);
  return (ending ? plain.slice(0, -ending.length) : plain) === '新人';
}

/**
 * Both bounds are included; "" and fractions fail at isInteger.
 */
export function isWithin(value: number | '', { min, max }: { min: number; max: number }): boolean {
  return Number.isInteger(value) && Number(value) >= min && Number(value) <= max;
}

export function isTopCardDraftValid(
  draft: TopCardTypeDraft,
  weights: string[],
  { text, numbers }: HallSettingsOptions,
  edited?: HallTopCardType,
): boolean {
  const { min_length, max_length } = text.top_type_name;
  // An edited type may keep its own weight even if the lineup has dropped it.
  const allowed = edited ? [edited.weight, ...weights] : weights;
  // The least length is measured without outer spaces, so a name of blanks fails; the greatest is
  // measured with them.
  return (
    draft.name.trim().length >= min_length &&
    draft.name.length <= max_length &&
    isWithin(draft.amount, numbers.top_type_amount) &&
    isWithin(draft.validDays, numbers.top_type_valid_days) &&
    isWithin(draft.sortOrder, numbers.sort_order) &&
    allowed.some((weight) => isSameWeight(weight, draft.weight))
  );
}
