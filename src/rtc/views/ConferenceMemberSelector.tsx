/*
 * Lets the user pick group members and hands their uids to onStart. The list loads when the view
 * opens and again for another channel, while the choice is kept here as a list of uids up to a
 * limit. Loading, choosing too many and starting all report through the same error line, so a
 * newer message replaces the older.
 */
import { Button } from 'antd';
import { useEffect, useState } from 'react';
import { PickRow } from '../../base/Components/List/PickRow';
import { Empty, Loading } from '../../base/Components/Look/States';
import { ZRApp } from '../../base/Service/ZRApp';
import { failureMessage } from '../../base/Utils/Failure';
import { useBusy } from '../../base/Utils/useBusy';
import type { Channel, Subscriber } from '../../im/Channel';
import { RTCCallType } from '../constants';
import './conference.css';

interface ConferenceMemberSelectorProps {
  channel: Channel;
  callType: RTCCallType;
  /** Without the caller. */
  maxSelected?: number;
  onCancel: () => void;
  onStart: (uids: string[]) => Promise<void>;
}

/** Whom of a group to call. */
export function ConferenceMemberSelector(props: ConferenceMemberSelectorProps) {
  const { channel, callType, maxSelected = 8, onCancel, onStart } = props;
  // Undefined means still loading; an empty array means nobody to invite, or a failed load.
  const [members, setMembers] = useState<Subscriber[]>();
  const [selected, setSelected] = useState<string[]>([]);
  const [starting, run] = useBusy();
  const [error, setError] = useState('');

  useEffect(() => {
    // One page of 100 is asked for, and the user is taken out afterwards, so 99 remain if they
    // were on it.
    ZRApp.dataSource.channelDataSource.subscribers(channel, { page: 1, limit: 100 }).then(
      (all) => setMembers(all.filter(({ uid }) => uid !== ZRApp.loginInfo.uid)),
      (failure) => {
        // Without this the loading sign would stay beside the error.
        setMembers([]);
        setError(failureMessage(failure, '群成员加载失败'));
      },
    );
  }, [channel]);

  const toggle = (uid: string) => {
    const chosen = selected.includes(uid);
    // The limit stops additions only. With 8 of 8 chosen a ninth press brings the message, but
    // pressing a chosen member still removes them.
    if (!chosen && selected.length >= maxSelected) return setError(`单次最多邀请 ${maxSelected} 位群成员`);
    setError('');
    // New uids go to the end, so onStart gets them in the order they were pressed.
    setSelected(chosen ? selected.filter((other) => other !== uid) : [...selected, uid]);
  };
  const start = () => {
    setError('');
    // Nothing happens here on success; leaving the view is up to whoever supplied onStart. After a
    // failure the choice is still there for another try.
    run(
      () => onStart(selected),
      () => {},
      (failure) => setError(failureMessage(failure, '发起群聊音视频失败')),
    );
  };

  return (
    <div className="zr-conference-selector">
      <header className="zr-conference-head">
        <h2>{callType === RTCCallType.Video ? '发起群视频' : '发起群语音'}</h2>
        <span className="zr-conference-selector-count">
          已选择 {selected.length}/{maxSelected} 人
        </span>
      </header>
      <div className="zr-conference-selector-members">
        {!members && <Loading text="正在加载群成员…" />}
        {members?.length === 0 && <Empty text="没有可邀请的群成员" />}
        {members?.map(({ uid, avatar, remark, name }) => (
          <PickRow
            key={uid}
            avatar={avatar || ZRApp.shared.avatarUser(uid)}
            name={remark || name || uid}
            checked={selected.includes(uid)}
            onClick={() => toggle(uid)}
          />
        ))}
      </div>
      {error && (
        <p className="zr-conference-error" role="alert">
          {error}
        </p>
      )}
      <footer className="zr-conference-selector-foot">
        <Button size="large" onClick={onCancel}>
          取消
        </Button>
        <Button size="large" type="primary" disabled={!selected.length || starting} onClick={start}>
          {starting ? '正在发起…' : '开始通话'}
        </Button>
      </footer>
    </div>
  );
}
