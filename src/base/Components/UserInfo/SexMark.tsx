import { Icon } from '../Look/Icon';

/** The sign after a name. People without a known sex have none. */
export function SexMark({ sex }: { sex: unknown }) {
  if (sex !== 0 && sex !== 1) return null;
  return (
    <span className="zr-sexmark" role="img" aria-label={sex ? '男' : '女'}>
      <Icon name={sex ? 'male' : 'female'} size={16} />
    </span>
  );
}
