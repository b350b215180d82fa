import './Planned.css';
import { Island } from '../Look/Island';

/** Stands in the right pane for a feature that is announced but not built. */
export function FeatureComingSoon({ title }: { title: string }) {
  const heading = `${title}功能开发中`;
  return (
    <section className="zr-planned-soon" role="status" aria-label={heading}>
      <Island form="empty" />
      <h2>{heading}</h2>
      <p>功能正在开发中，敬请期待</p>
    </section>
  );
}
