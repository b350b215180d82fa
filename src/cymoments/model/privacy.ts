/** Who may see a moment: everybody, its author alone, some of the author's friends, or all but some. */
export type MomentPrivacyType = 'public' | 'private' | 'internal' | 'prohibit';

/** As the publisher offers them. */
export const MOMENT_PRIVACY_OPTIONS: { value: MomentPrivacyType; label: string }[] = [
  { value: 'public', label: '公开' },
  { value: 'private', label: '私密' },
  { value: 'internal', label: '部分可见' },
  { value: 'prohibit', label: '不给谁看' },
];

/** As a moment's card tells them. */
export const MOMENT_PRIVACY_LABELS: Record<MomentPrivacyType, string> = {
  public: '公开',
  private: '仅自己可见',
  internal: '部分可见',
  prohibit: '不给谁看',
};

export function isPrivacyType(value: unknown): value is MomentPrivacyType {
  return MOMENT_PRIVACY_OPTIONS.some((option) => option.value === value);
}

/** Whether the moment goes to some and not to others. */
export function hasChosenRange(type: MomentPrivacyType): boolean {
  return type === 'internal' || type === 'prohibit';
}

/** Those of the friends to remind who may see the moment. */
export function filterRemindUIDsByPrivacy(
  type: MomentPrivacyType,
  privacyUIDs: string[],
  remindUIDs: string[],
): string[] {
  if (type === 'private') return [];
  if (!hasChosenRange(type)) return remindUIDs;
  return remindUIDs.filter((uid) => privacyUIDs.includes(uid) === (type === 'internal'));
}
