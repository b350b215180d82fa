import './Planned.css';

/** Left pane of a feature that is announced but not built. */
export function PendingFeatureList({ title }: { title: string }) {
  return (
    <section className="zr-planned-list">
      <h2>{title}</h2>
      <p>
        <span aria-hidden="true">···</span>
        暂无内容
      </p>
    </section>
  );
}
