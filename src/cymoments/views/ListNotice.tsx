import { Failed, Loading } from '../../base/Components/Look/States';
import './listNotice.css';

interface ListNoticeProps {
  reading: { loading: boolean; error: string };
  onRetry: () => void;
}

/** That what is shown is being read again, or could not be. It stays in its place and in use. */
export function ListNotice({ reading, onRetry }: ListNoticeProps) {
  if (reading.loading) {
    return (
      <div className="zr-moments-reloading">
        <Loading />
      </div>
    );
  }
  if (!reading.error) return null;
  return (
    <div className="zr-moments-failed">
      <Failed inline message={reading.error} onRetry={onRetry} />
    </div>
  );
}
