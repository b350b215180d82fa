/*
 * Offers the platforms as a searchable list and saves the one that is clicked. The choice goes to
 * onSelect, and the parent hears when saving begins and ends so that it can hold the page in
 * place. A successful save closes the picker, while a failed one leaves it open for another try.
 * The platform icon is drawn here too, with a letter in place of a missing or broken image.
 */
import { useEffect, useRef, useState } from 'react';
import { moveAlong } from '../../../base/Components/ContextMenus/moveAlong';
import { Icon } from '../../../base/Components/Look/Icon';
import { ZRApp } from '../../../base/Service/ZRApp';
import type { HallPlatform } from '../../core/records/guild';
import { HallSearchField } from '../../core/views/HallSearchField';
import { SmallLoader } from '../../settings/kit/rows';
import './platformPickerPage.css';

interface PlatformPickerPageProps {
  platforms: HallPlatform[];
  currentCode: string;
  /** Saves the choice; resolves with whether that went well. */
  onSelect: (code: string) => Promise<boolean>;
  onClose: () => void;
  onSubmittingChange: (submitting: boolean) => void;
}

export function matchingPlatforms(platforms: HallPlatform[], query: string): HallPlatform[] {
  // An empty query matches all platforms, as every string includes the empty one. The code is
  // searched along with the name, without regard to case.
  const wanted = query.trim().toLocaleLowerCase();
  return platforms.filter(({ display_name, code }) =>
    `${display_name} ${code}`.toLocaleLowerCase().includes(wanted),
  );
}

export function PlatformPickerPage(props: PlatformPickerPageProps) {
  const { platforms, currentCode, onSelect, onClose, onSubmittingChange } = props;
  const [query, setQuery] = useState('');
  // Holds the code being saved, so the loader appears on that entry while the others are merely
  // disabled. Empty means nothing is being saved.
  const [saving, setSaving] = useState('');
  // A ref changes at once, whereas state waits for the next render; a second click before that
  // render would otherwise start a second save.
  const state = useRef({ busy: false, gone: false });
  useEffect(() => {
    const { current } = state;
    // Set again at each mount, because React's Strict Mode runs the cleanup and then the effect
    // once more on the same component.
    current.gone = false;
    return () => {
      current.gone = true;
    };
  }, []);
  const found = matchingPlatforms(platforms, query);
  // The one entry that Tab reaches; the rest have tabIndex -1 and are left to the key handler of
  // the list. If the search hides the current platform, the first match takes this place.
  const stop = found.find(({ code }) => code === currentCode) ?? found[0];

  const choose = async (code: string) => {
    const { current } = state;
    if (current.busy) return;
    current.busy = true;
    setSaving(code);
    onSubmittingChange(true);
    // Failure is expected as false, not as a rejection: the lines below release the lock and must
    // be reached.
    const saved = await onSelect(code);
    current.busy = false;
    // Told before the check for gone, since the parent's lock has to be lifted even if the picker
    // was removed during the save.
    onSubmittingChange(false);
    // After removal onClose must not run, as it could close whatever page is shown by then.
    if (current.gone) return;
    setSaving('');
    if (saved) onClose();
  };
  return (
    <div className="zr-platforms">
      <HallSearchField
        value={query}
        label="搜索平台名称"
        placeholder="搜索平台名称"
        disabled={!!saving}
        onChange={setQuery}
      />
      <div role="listbox" aria-label="平台列表" onKeyDown={moveAlong}>
        {found.map((platform) => {
          const { code, display_name } = platform;
          return (
            <button
              key={code}
              type="button"
              role="option"
              aria-label={display_name}
              aria-selected={code === currentCode}
              tabIndex={platform === stop ? 0 : -1}
              aria-busy={code === saving}
              disabled={!!saving}
              onClick={() => void choose(code)}
            >
              <PlatformIcon platform={platform} />
              <span>{display_name}</span>
              <SmallLoader shown={code === saving} />
              {code === currentCode && code !== saving && <Icon name="check" size={16} />}
            </button>
          );
        })}
      </div>
      {found.length === 0 && <p>{platforms.length ? '没有匹配的平台' : '暂无可选平台'}</p>}
    </div>
  );
}

/** An address of the web, or a file of the service. */
export function platformIconURL(icon?: string | null): string {
  const address = icon?.trim() ?? '';
  if (!address || /^https?:\/\//i.test(address)) return address;
  // Leading slashes are dropped to give a relative path: "/icons/a.png" is passed on as
  // "icons/a.png".
  return ZRApp.dataSource.commonDataSource.getFileURL(address.replace(/^\/+/, ''));
}

export function PlatformIcon({ platform, compact = false }: { platform: HallPlatform; compact?: boolean }) {
  const url = platformIconURL(platform.icon_url);
  // Remembers the address that failed instead of a plain flag, so a platform with a new icon
  // address gets a fresh try.
  const [broken, setBroken] = useState('');
  const className = `zr-platform-icon${compact ? ' is-compact' : ''}`;
  if (url && url !== broken) {
    return (
      <img
        src={url}
        alt=""
        className={className}
        referrerPolicy="no-referrer"
        onError={() => setBroken(url)}
      />
    );
  }
  // Spreading takes the first whole code point, so a leading emoji isn't cut in half; an empty
  // name gives 平.
  return <i className={className}>{[...platform.display_name][0] ?? '平'}</i>;
}
