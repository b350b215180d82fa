import type { Row, Section } from '../../Service/Section';
import './list.css';

/** The registered sections of a settings-like page, one below the other. */
export function Sections({ sections }: { sections: Section[] }) {
  return sections.map((section) => (
    <section key={section.id} className="zr-section" data-section-id={section.id}>
      {section.title ? <div className="zr-section-title">{section.title}</div> : null}
      {section.rows?.length ? (
        <div className="zr-section-rows">
          {rowsWithKeys(section.rows).map(([key, row]) => {
            const Cell = row.cell;
            return (
              <div key={key} className="zr-section-row">
                <Cell {...row.properties} />
              </div>
            );
          })}
        </div>
      ) : null}
      {section.subtitle ? <div className="zr-section-subtitle">{section.subtitle}</div> : null}
    </section>
  ));
}

/** Rows come and go above each other: the title, not the place, says which one keeps its state. */
function rowsWithKeys(rows: Row[]): [string, Row][] {
  const seen = new Map<string, number>();
  return rows.map((row) => {
    const { title } = row.properties;
    const name = typeof title === 'string' ? title : '';
    const count = seen.get(name) ?? 0;
    seen.set(name, count + 1);
    return [`${name}:${count}`, row];
  });
}
