/*
 * Shows the cover above a list of moments with its owner's avatar and name, and lets the account
 * change its own. A drawn landscape stands in until the picture has loaded, and stays if it never
 * does. The picture's address drives everything: a new owner or a finished upload changes it,
 * which brings the landscape back and loads anew. CoverChange checks the chosen file, uploads it
 * and reports back, whereupon MomentsCover takes a new version into the address.
 */
import { useEffect, useRef, useState } from 'react';
import { ZRAvatar } from '../../base/Components/Avatar/ZRAvatar';
import { Scene, type SceneRange } from '../../base/Components/Look/Scene';
import { toast } from '../../base/Components/Look/toast';
import { ZRApp } from '../../base/Service/ZRApp';
import { stopWhenGone } from '../../base/Utils/stopWhenGone';
import { useBusy } from '../../base/Utils/useBusy';
import { Channel } from '../../im/Channel';
import { ChannelTypePerson } from '../../im/wire';
import { uploadMomentsCover } from '../api/MomentMediaUploader';
import { toMomentsApiError } from '../api/MomentsApiError';
import { momentsCoverURL } from '../api/MomentsRepository';
import { isAcceptedPicture, LARGEST_PICTURE, PICTURE_TYPES } from '../model/mediaRules';
import type { MomentsUser } from './MomentsMainView';
import './momentsCover.css';

/** Wider than any pane; the middle is always seen. */
const WIDTH = 2400;

/**
 * Tied to the cover's height, so the hills keep their proportion in both sizes: the tallest is
 * about 145 at a height of 268 and 176 at 326.
 */
const near = (height: number): SceneRange => ({
  bar: 6,
  step: 11,
  tallest: height * 0.54,
  peaks: [
    { at: 0.505, height: 0.62, reach: 0.07 },
    { at: 0.518, height: 1, reach: 0.034 },
    { at: 0.41, height: 0.3, reach: 0.05 },
    { at: 0.6, height: 0.44, reach: 0.035 },
    { at: 0.7, height: 0.4, reach: 0.05 },
    { at: 0.25, height: 0.5, reach: 0.08 },
  ],
});
/**
 * Kept lower than the near range, at 0.42 of the height against 0.54: about 113 against 145 at a
 * height of 268.
 */
const far = (height: number): SceneRange => ({
  bar: 4,
  step: 9,
  tallest: height * 0.42,
  peaks: [
    { at: 0.43, height: 0.66, reach: 0.05 },
    { at: 0.63, height: 0.84, reach: 0.045 },
    { at: 0.3, height: 0.6, reach: 0.08 },
    { at: 0.8, height: 0.7, reach: 0.08 },
  ],
});

interface MomentsCoverProps {
  /** Whose moments they are; the account's own when absent. */
  user?: MomentsUser;
  height: number;
}

/** The picture above somebody's moments, and whose they are. */
export function MomentsCover({ user, height }: MomentsCoverProps) {
  const { activeUID, name: ownName } = ZRApp.loginInfo;
  // Whose cover it is depends on user being given, not on the name being filled. Somebody with a
  // blank name is shown by uid and never under the account's own name.
  const uid = user?.uid ?? activeUID;
  const name = user ? user.name.trim() || uid : ownName || uid;
  /** When the picture was changed from here: another address brings the new one. */
  const [version, setVersion] = useState(0);
  // Version 0 adds nothing, so the plain address is used until a change is made here. The "&"
  // counts on momentsCoverURL giving an address that already has a query.
  const address = momentsCoverURL(uid) + (version ? `&v=${version}` : '');
  // Holds the address that has loaded rather than a yes or no. When the address changes the two
  // differ at once, so the old state needs no reset and can't pass for the new picture's.
  const [loaded, setLoaded] = useState('');
  return (
    <div className="zr-moments-cover" style={{ height }}>
      {loaded !== address && (
        <Scene
          className="zr-moments-cover-scene"
          width={WIDTH}
          height={height}
          near={near(height)}
          far={far(height)}
          lamp={{ x: WIDTH * 0.552, y: height * 0.42, radius: 32 }}
        />
      )}
      <img
        key={address}
        ref={stopWhenGone}
        className="zr-moments-cover-picture zr-picture"
        // Unseen until it is there: some have none.
        hidden={loaded !== address}
        src={address}
        alt="朋友圈封面"
        draggable={false}
        onLoad={() => setLoaded(address)}
      />
      <div className="zr-moments-cover-foot">
        <div className="zr-moments-owner">
          <ZRAvatar className="zr-moments-owner-avatar" channel={new Channel(uid, ChannelTypePerson)} />
          <span>{name}</span>
        </div>
        {!user && <CoverChange onChanged={() => setVersion(Date.now())} />}
      </div>
    </div>
  );
}

function CoverChange({ onChanged }: { onChanged: () => void }) {
  const chooser = useRef<HTMLInputElement>(null);
  const [busy, run] = useBusy();
  const aborter = useRef<AbortController>(undefined);
  // Stops an upload that is still running when the cover goes away. The ref is read only at that
  // moment, so it is the latest upload that gets stopped.
  useEffect(() => () => aborter.current?.abort(), []);
  const change = (file?: File) => {
    // The list of files can be empty, in which case there is nothing to do and nothing to say.
    if (!file) return;
    if (!isAcceptedPicture(file)) {
      toast.warning('朋友圈封面仅支持 JPG、PNG 格式');
      return;
    }
    // An empty file is turned away here as well, under the same message. Type and size are checked
    // before the upload, so a file that won't do costs no transfer.
    if (!file.size || file.size > LARGEST_PICTURE) {
      toast.warning('朋友圈封面不能超过 10 MiB');
      return;
    }
    // Made anew for each upload: a controller that has once aborted stays so, and its signal would
    // stop the next upload at once.
    aborter.current = new AbortController();
    const { signal } = aborter.current;
    run(
      () => uploadMomentsCover(file, { signal }),
      () => {
        // Gives the picture another address. The upload itself changes nothing that is drawn, so
        // without this the former cover would stay.
        onChanged();
        toast.success('朋友圈封面已更新');
      },
      (failure) => toast.error(toMomentsApiError(failure).message),
    );
  };
  return (
    <>
      <button
        type="button"
        className="zr-moments-cover-change"
        disabled={busy}
        onClick={() => chooser.current?.click()}
      >
        {busy ? '上传中…' : '更换封面'}
      </button>
      <input
        ref={chooser}
        type="file"
        accept={PICTURE_TYPES}
        aria-label="更换封面"
        hidden
        onChange={({ target }) => {
          // The file is handed over before the reset. Without the reset, choosing the same file
          // again, say after a failed upload, would raise no change event.
          change(target.files?.[0]);
          target.value = '';
        }}
      />
    </>
  );
}
