/*
 * Lists moments in the order given, under a first row for today that holds the button for
 * publishing. Each row's time is parsed once per drawing, and a date is written only where the day
 * differs from the row before. This takes moments of one day to stand next to each other;
 * otherwise the same date would appear again. Clicks go to the caller with the moment's number.
 */
import { Icon } from '../../base/Components/Look/Icon';
import { PictureMark } from '../../base/Components/Look/PictureMark';
import { everyMinute } from '../../base/Utils/everyMinute';
import { stopWhenGone } from '../../base/Utils/stopWhenGone';
import { useRedraw } from '../../base/Utils/useRedraw';
import { momentMediaURL } from '../api/MomentsRepository';
import type { MomentRecord } from '../model/records';
import { parseMomentTime } from '../model/times';
import './myMomentsTimeline.css';

interface MyMomentsTimelineProps {
  moments: MomentRecord[];
  onOpen: (momentNo: string) => void;
  onPublish: () => void;
}

/** The user's own moments, day by day. */
export function MyMomentsTimeline({ moments, onOpen, onPublish }: MyMomentsTimelineProps) {
  // At midnight what stood under today gets its date.
  useRedraw(everyMinute);
  // Same indexes as moments, so that a row can look up its own day and the one before it.
  const days = moments.map(({ createdAt }) => parseMomentTime(createdAt));
  // Index -1 stands for the first row, which is today. A first moment from today therefore gets no
  // date, while one from yesterday does. Neighbours without a readable time both give undefined,
  // so they share one dash.
  const dayOf = (index: number) => (index < 0 ? new Date() : days[index])?.toDateString();
  return (
    <div className="zr-mymoments" role="feed" aria-label="我的动态时间线">
      <div className="zr-mymoments-row">
        <span className="zr-mymoments-day">
          <b>今天</b>
        </span>
        <button type="button" className="zr-mymoments-publish" aria-label="发布动态" onClick={onPublish}>
          <Icon name="plus" size={22} />
        </button>
      </div>
      {moments.map((moment, index) => (
        <div key={moment.momentNo} className="zr-mymoments-row">
          <span className="zr-mymoments-day">
            {dayOf(index) !== dayOf(index - 1) && <Day date={days[index]} />}
          </span>
          <Entry moment={moment} onOpen={onOpen} />
        </div>
      ))}
    </div>
  );
}

/**
 * Shows day and month without the year; getMonth counts from 0, so 5 March gives 5 and 3月.
 */
function Day({ date }: { date?: Date }) {
  if (!date) return '—';
  return (
    <>
      <b>{date.getDate()}</b>
      {`${date.getMonth() + 1}月`}
    </>
  );
}

function Entry({ moment, onOpen }: { moment: MomentRecord; onOpen: (momentNo: string) => void }) {
  const { momentNo, text, videoPath, videoCoverPath, imagePaths } = moment;
  // A video shows its cover alone and ignores imagePaths. Without a cover the list is empty, and
  // words take the place of the picture. Four pictures stand in 2 columns, five in 3.
  const pictures = videoPath ? [videoCoverPath].filter(Boolean) : imagePaths;
  // Names the button for screen readers; the visible text stays empty when the moment has none.
  const summary = text || (videoPath ? '视频动态' : '图片动态');
  return (
    <button
      type="button"
      className="zr-mymoments-entry"
      aria-label={`查看动态：${summary}`}
      data-moment={momentNo}
      onClick={() => onOpen(momentNo)}
    >
      {(pictures.length > 0 || videoPath) && (
        <span className={`zr-mymoments-preview is-${gridOf(pictures.length)}`}>
          {pictures.map((path, index) => (
            <img
              // biome-ignore lint/suspicious/noArrayIndexKey: the same picture may stand there twice
              key={index}
              ref={stopWhenGone}
              className="zr-picture"
              src={momentMediaURL(path)}
              alt=""
              loading="lazy"
              draggable={false}
            />
          ))}
          {videoPath && (pictures.length ? <PictureMark text="视频" /> : '视频动态')}
        </span>
      )}
      <span className="zr-mymoments-text">{text}</span>
    </button>
  );
}

/** Columns of the small pictures. */
const gridOf = (count: number) => (count > 4 ? 3 : count > 1 ? 2 : 1);
