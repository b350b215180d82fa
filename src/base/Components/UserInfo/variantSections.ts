/*
 * Cuts the registered sections down to what a card variant shows. A variant with an entry in the
 * table gets the listed sections, rebuilt with shorter row properties, while any other gets its
 * input back untouched. The rebuilt sections and rows are new objects, so the registered ones keep
 * their full form.
 */
import type { UserInfoVariant } from '../../Service/GlobalModalHost';
import { Row, Section } from '../../Service/Section';

const picks: Partial<Record<UserInfoVariant, string[]>> = {
  'conversation-member': ['userinfo.remark', 'userinfo.moments', 'userinfo.labels'],
  'search-result': ['userinfo.moments'],
};

/** The sections that a variant of the card shows; the small ones show a few, in a shorter form. */
export function variantSections(variant: UserInfoVariant, sections: Section[], remark: string): Section[] {
  const pick = picks[variant];
  if (!pick) return sections;
  // The order is that of the table, not of the input. An id without a section yields an empty
  // array, which flatMap drops.
  return pick
    .flatMap((id) => sections.find((section) => section.id === id) ?? [])
    .map((section) => {
      const { id, title, subtitle, rows } = section;
      const short = new Section({
        title,
        subtitle,
        rows: rows?.map((row, index) => {
          const changes = shortForm(id, index, row.properties, remark);
          return new Row({ ...row, properties: { ...row.properties, ...changes } });
        }),
      });
      short.id = id;
      return short;
    });
}

function shortForm(id: string, index: number, row: { title?: unknown; subTitle?: unknown }, remark: string) {
  if (id === 'userinfo.moments') return { limit: 4, variant: 'card' };
  if (id !== 'userinfo.remark') return undefined;
  if (index === 0) return { subTitle: remark || '点击设置备注' };
  if (row.title === '进群方式') {
    // Removes a leading date: "2026-10-28 顾北邀请入群" becomes "顾北邀请入群". Text without one stays as it
    // is.
    return { subTitle: String(row.subTitle ?? '').replace(/^\d{4}-\d{2}-\d{2}\s*/, '') };
  }
  return undefined;
}
