/*
 * Shows a single moment on a page of its own, backed by a MomentDetailVM made for its number. A
 * changed moment goes to the view model and to the caller, so that page and list agree. The ways
 * out by button or key go through leavePage, while a deletion leaves at once.
 */
import { useEffect, useRef } from 'react';
import { PageBar } from '../../base/Components/Layout/PageBar';
import { Failed, Loading } from '../../base/Components/Look/States';
import { Provider } from '../../base/Service/Provider';
import { leavePage } from '../../base/Service/unsent';
import { isStepBack } from '../../base/Utils/isStepBack';
import { MomentDetailVM } from '../MomentDetailVM';
import { ListNotice } from './ListNotice';
import { MomentCard } from './MomentCard';
import { SteadyFocus } from './SteadyFocus';
import type { MomentChanges } from './useMomentActions';
import './momentDetailView.css';

interface MomentDetailViewProps extends MomentChanges {
  momentNo: string;
  onBack: () => void;
}

/** One of the user's own moments, with all that others did with it. */
export function MomentDetailView(props: MomentDetailViewProps) {
  return (
    <Provider
      create={() => new MomentDetailVM(props.momentNo)}
      render={(vm) => <View vm={vm} {...props} />}
    />
  );
}

function View({ vm, onBack, onChanged, onDeleted }: MomentDetailViewProps & { vm: MomentDetailVM }) {
  const back = useRef<HTMLButtonElement>(null);
  const scroller = useRef<HTMLDivElement>(null);
  // Runs once on opening, so that the keyboard starts in this page; later drawings leave the focus
  // alone.
  useEffect(() => back.current?.focus(), []);
  const leave = () => leavePage(onBack);
  return (
    <section
      className="zr-moment-detail"
      aria-label="动态详情"
      onKeyDown={(event) => {
        if (!isStepBack(event)) return;
        // The question would take the key as its own.
        event.stopPropagation();
        leave();
      }}
    >
      <PageBar title="详情" backLabel="返回我的动态" backButton={back} onBack={leave} />
      <div ref={scroller} className="zr-moment-detail-body" aria-live="polite">
        <SteadyFocus scroller={scroller}>
          <Content
            vm={vm}
            onChanged={(moment) => {
              // The page draws from vm, so without this the card would keep the old record.
              vm.replace(moment);
              onChanged(moment);
            }}
            onDeleted={(momentNo) => {
              // The caller hears of the deletion before the page closes. onBack is called without
              // leavePage, since a question about an unsent comment has no point once its moment
              // is gone.
              onDeleted(momentNo);
              onBack();
            }}
          />
        </SteadyFocus>
      </div>
    </section>
  );
}

function Content({ vm, ...changes }: MomentChanges & { vm: MomentDetailVM }) {
  // A moment that was read outlives a failed or running reload, which only puts a notice above it.
  // Without one, an error fills the page, and any other state is drawn as loading.
  const { moment, reading } = vm;
  const retry = () => vm.load();
  if (moment) {
    return (
      <>
        <ListNotice reading={reading} onRetry={retry} />
        <MomentCard moment={moment} variant="detail" {...changes} />
      </>
    );
  }
  if (reading.error) return <Failed message={reading.error} retryText="重新加载" onRetry={retry} />;
  return <Loading text="正在加载动态…" />;
}
