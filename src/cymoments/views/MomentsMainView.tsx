/*
 * Shows a list of moments: the friends' feed, the account's own, or one person's in a window.
 * MomentsMainView turns section and user into a uid and makes a TimelineVM for it; View puts
 * header, cover and list into one scroller and lays the detail view over it. The UI store carries
 * what crosses components: the section, whether the publisher is open and which moment to bring
 * into sight. Cards and detail view hand changes back to the same model, so the list agrees with
 * them.
 */
import { Button } from 'antd';
import { type MouseEvent, type RefObject, useEffect, useRef, useState } from 'react';
import { IconButton } from '../../base/Components/Look/IconButton';
import { lateView } from '../../base/Components/Look/lateView';
import { Empty, Failed, Loading } from '../../base/Components/Look/States';
import { WhenOpened } from '../../base/Components/Look/WhenOpened';
import { loadMomentsPreferences, subscribeMomentsPreferences } from '../../base/Service/MomentsPreferences';
import { Provider } from '../../base/Service/Provider';
import { useModel } from '../../base/Service/useModel';
import { ZRApp } from '../../base/Service/ZRApp';
import { goingOn } from '../../base/Utils/noteFocus';
import { useRedraw } from '../../base/Utils/useRedraw';
import { momentsUIStore } from '../state/uiStore';
import { TimelineVM } from '../TimelineVM';
import { ListNotice } from './ListNotice';
import { MomentCard } from './MomentCard';
import { MomentDetailView } from './MomentDetailView';
import { MomentInteractionPopover } from './MomentInteractionPopover';
import { MomentsCover } from './MomentsCover';
import { MyMomentsTimeline } from './MyMomentsTimeline';
import { SteadyFocus } from './SteadyFocus';
import './momentsMainView.css';

const MomentPublisher = lateView(
  () => import('./MomentPublisher').then(({ MomentPublisher }) => MomentPublisher),
  null,
);

/** Somebody whose moments are shown in a window of their own. */
export interface MomentsUser {
  uid: string;
  name: string;
  onClose: () => void;
}

/**
 * Goes through the store because several places open the publisher (the header, the empty list,
 * the user's own timeline) while only MomentsMainView draws it.
 */
const openPublisher = () => momentsUIStore.set({ publishOpen: true });
const closePublisher = () => momentsUIStore.set({ publishOpen: false });

/** The moments of all friends, the user's own, or those of one person. */
export function MomentsMainView({ user }: { user?: MomentsUser }) {
  const { section, publishOpen } = useModel(momentsUIStore, ({ section, publishOpen }) => ({
    section,
    publishOpen,
  }));
  // A person's window pays no heed to the section, which belongs to the main view behind it.
  const isMine = !user && section === 'mine';
  const scroller = useRef<HTMLDivElement>(null);
  const published = () => {
    closePublisher();
    momentsUIStore.requestRefresh();
    // The new moment comes at the top.
    scroller.current?.scrollTo({ top: 0 });
  };
  // Chooses the list: a person's uid in a window, the account's uid for its own moments, '' for
  // the feed of all. It is also the Provider's key, so going from the feed to "mine" changes '' to
  // a uid and replaces the model with its view.
  const uid = user?.uid ?? (isMine ? ZRApp.loginInfo.activeUID : '');
  return (
    <>
      <Provider
        // Another list starts anew, at its top.
        key={uid}
        create={() => new TimelineVM(uid)}
        render={(vm) => <View vm={vm} user={user} isMine={isMine} scroller={scroller} />}
      />
      <WhenOpened open={!user && publishOpen}>
        {(isOpen) => <MomentPublisher open={isOpen} onCancel={closePublisher} onPublished={published} />}
      </WhenOpened>
    </>
  );
}

interface ViewProps {
  vm: TimelineVM;
  scroller: RefObject<HTMLDivElement | null>;
  user?: MomentsUser;
  isMine: boolean;
}

function View({ vm, user, isMine, scroller }: ViewProps) {
  const [isPastCover, setPastCover] = useState(false);
  // Empty means that no moment is open. As the state lies below the keyed Provider, going to
  // another list also closes the detail view.
  const [openedNo, setOpenedNo] = useState('');
  const closeDetail = () => {
    setOpenedNo('');
    // Looked up by the number still held in this closure, which setOpenedNo doesn't change. If the
    // moment was deleted in the detail view there may be no entry, and the focus is then left
    // alone. The escape keeps odd characters in a number from breaking the selector.
    const entry = scroller.current?.querySelector<HTMLElement>(`[data-moment="${CSS.escape(openedNo)}"]`);
    // Hidden until the next drawing, it can't take the focus yet.
    requestAnimationFrame(() => entry?.focus({ preventScroll: true }));
  };
  // Sets the cover's size and also the point where the header becomes a bar, 60 before the cover's
  // end: at a scrollTop of 208 for the main view and 266 for a window.
  const coverHeight = user ? 326 : 268;
  // The list stays mounted under the detail view, and inert keeps focus and clicks out of it
  // meanwhile. replace and remove are handed on without their object, here and in Content, so they
  // must work when called apart from vm.
  return (
    <div className={user ? 'zr-moments is-window' : 'zr-moments'}>
      <div
        ref={scroller}
        // Hidden like this it keeps its place.
        className={openedNo ? 'zr-moments-scroll is-hidden' : 'zr-moments-scroll'}
        inert={!!openedNo}
        onScroll={({ currentTarget }) => setPastCover(currentTarget.scrollTop >= coverHeight - 60)}
      >
        <Header vm={vm} user={user} isMine={isMine} isPastCover={isPastCover} />
        <MomentsCover user={user} height={coverHeight} />
        <div className="zr-moments-column" aria-live="polite">
          <SteadyFocus scroller={scroller}>
            <Content vm={vm} user={user} isMine={isMine} scroller={scroller} onOpen={setOpenedNo} />
          </SteadyFocus>
        </div>
      </div>
      {openedNo && (
        <MomentDetailView
          momentNo={openedNo}
          onBack={closeDetail}
          onChanged={vm.replace}
          onDeleted={vm.remove}
        />
      )}
    </div>
  );
}

/**
 * A name of blanks only counts as none and becomes "TA", giving "TA的朋友圈".
 */
function titleOf(user: MomentsUser | undefined, isMine: boolean): string {
  if (user) return `${user.name.trim() || 'TA'}的朋友圈`;
  return isMine ? '我的动态' : '朋友圈';
}

const unreadCount = () => loadMomentsPreferences().unreadInteractions;

function Header({ vm, user, isMine, isPastCover }: Omit<ViewProps, 'scroller'> & { isPastCover: boolean }) {
  const bell = useRef<HTMLSpanElement>(null);
  const [noticesOpen, setNoticesOpen] = useState(false);
  // The unread count lives in the preferences, not in React. This redraws the bell when a notice
  // comes in or when the open popover marks them as read.
  useRedraw(subscribeMomentsPreferences);
  const unread = unreadCount();
  // What is offered depends on the list: the bell is left out in a person's window, publishing
  // shows only above the feed, and closing only in a window. Refreshing is there for all of them.
  return (
    <header className={isPastCover ? 'zr-moments-header is-bar' : 'zr-moments-header'}>
      <h2 className="zr-moments-title">{titleOf(user, isMine)}</h2>
      <div className="zr-moments-buttons">
        <IconButton
          icon="refresh"
          iconSize={20}
          label="刷新朋友圈"
          disabled={vm.reading.loading}
          onClick={() => vm.load()}
        />
        {!user && (
          <span ref={bell} className={unread ? 'zr-moments-bell is-unread' : 'zr-moments-bell'}>
            <IconButton
              icon="bell"
              iconSize={20}
              label={unread ? `互动消息，${unread}条未读` : '互动消息'}
              active={noticesOpen}
              onClick={() => setNoticesOpen(!noticesOpen)}
            />
          </span>
        )}
        {!user && !isMine && (
          <IconButton
            className="zr-moments-publish"
            icon="plus"
            iconSize={20}
            label="发布动态"
            onClick={() => {
              // The popover is closed first, so that it doesn't stay open behind the publisher.
              setNoticesOpen(false);
              openPublisher();
            }}
          />
        )}
        {user && <IconButton icon="close" iconSize={20} label="关闭" onClick={user.onClose} />}
      </div>
      {noticesOpen && <MomentInteractionPopover anchor={bell} onClose={() => setNoticesOpen(false)} />}
    </header>
  );
}

interface ContentProps extends ViewProps {
  onOpen: (momentNo: string) => void;
}

function Content({ vm, user, isMine, scroller, onOpen }: ContentProps) {
  const { items, reading, timeline } = vm;
  // Only the feed acts on the number, as the others pass false, but it is returned in any case.
  // The cards compare it with their own to draw the mark.
  const focusedNo = useFocusedMoment(vm, scroller, !user && !isMine);
  // Loading, failure and emptiness fill the pane only when there is nothing to show. Loading is
  // asked first, so a list still on its way isn't called empty. With moments at hand the state
  // appears in ListNotice above them, and a failed refresh doesn't take them away.
  if (!items.length) {
    if (vm.loading) return <Loading text="正在加载朋友圈…" />;
    if (reading.error) {
      return <Failed message={reading.error} retryText="重新加载" onRetry={() => vm.load()} />;
    }
    return <Nothing user={user} isMine={isMine} />;
  }
  const loadMore = ({ currentTarget: button }: MouseEvent<HTMLElement>) => {
    // A function rather than a list, so that each call finds the entries drawn at that time, the
    // newly loaded ones included.
    const moments = () => scroller.current?.querySelectorAll('[data-moment]') ?? [];
    // The button is only aria-disabled while loading, which keeps the focus on it but lets clicks
    // through. This test is what stops a second request.
    if (!vm.loadingMore) goingOn(button, moments, () => vm.loadMore());
  };
  return (
    <>
      <ListNotice reading={{ loading: vm.loading, error: reading.error }} onRetry={() => vm.retry()} />
      {isMine ? (
        <MyMomentsTimeline moments={items} onOpen={onOpen} onPublish={openPublisher} />
      ) : (
        items.map((moment) => (
          <MomentCard
            key={moment.momentNo}
            moment={moment}
            focused={moment.momentNo === focusedNo}
            onChanged={vm.replace}
            onDeleted={vm.remove}
          />
        ))
      )}
      <div className="zr-moments-end">
        {timeline.hasMore ? (
          <Button size="small" aria-disabled={vm.loadingMore} onClick={loadMore}>
            {vm.loadingMore ? '加载中…' : '加载更多'}
          </Button>
        ) : (
          '没有更多动态了'
        )}
      </div>
    </>
  );
}

function Nothing({ user, isMine }: Pick<ViewProps, 'user' | 'isMine'>) {
  // Another person's empty list offers no publishing, as nothing written here would appear in it.
  if (user) return <Empty text={`${user.name.trim() || 'TA'}还没有发布动态`} />;
  return (
    <Empty text={isMine ? '记录生活，从第一条动态开始～' : '暂无朋友圈动态'}>
      <Button size="small" onClick={openPublisher}>
        发布第一条动态
      </Button>
    </Empty>
  );
}

/** Brings the moment that was opened from a notice into sight and marks it for a while. */
function useFocusedMoment(vm: TimelineVM, scroller: RefObject<HTMLDivElement | null>, isFeed: boolean) {
  const focusedNo = useModel(momentsUIStore, ({ focusedMomentNo }) => focusedMomentNo);
  // Among the effect's dependencies, so a number set while the list is loading isn't lost: the
  // effect returns early and runs again when loading ends.
  const waits = vm.loading;
  useEffect(() => {
    if (!isFeed || !focusedNo || waits) return;
    // The promise below can't be called back. This flag makes its answer count for nothing once
    // the number, the list or the view has changed.
    let isGone = false;
    let timer: ReturnType<typeof setTimeout> | undefined;
    const done = () => {
      // Asks the store itself and not the value from the drawing. If another notice was opened
      // meanwhile, its number is there now and must not be wiped by the earlier one.
      if (momentsUIStore.focusedMomentNo === focusedNo) momentsUIStore.set({ focusedMomentNo: '' });
    };
    vm.bring(focusedNo).then((isThere) => {
      if (isGone) return;
      // A moment that couldn't be brought is given up at once. Otherwise its number would stay in
      // the store and each later run would look for it again.
      if (!isThere) {
        done();
        return;
      }
      const card = `[data-moment="${CSS.escape(focusedNo)}"]`;
      // Once the list is drawn with it.
      requestAnimationFrame(() =>
        scroller.current?.querySelector(card)?.scrollIntoView({ block: 'center', behavior: 'smooth' }),
      );
      // Counted from the answer, not from the end of the scrolling: after 1.5 seconds the number
      // is cleared, and the card loses its mark.
      timer = setTimeout(done, 1500);
    });
    // Clearing the timer also means that done() doesn't run for a view that goes away early. The
    // number then stays in the store, and a feed mounted later takes it up.
    return () => {
      isGone = true;
      clearTimeout(timer);
    };
  }, [vm, scroller, isFeed, focusedNo, waits]);
  return focusedNo;
}
