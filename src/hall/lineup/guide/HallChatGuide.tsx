/*
 * Walks a user through the hall's buttons, one dialog per step, drawn in a portal on the body.
 * Guide holds the step number, with -1 for closed; useAnchor turns the step into a button and a
 * layout, and the dialog is there only while both exist. Finishing and closing both store a state
 * for the user, so the next mount starts closed, while the window event can still open the guide
 * again. As long as the dialog is mounted, holdPage keeps the rest of the page out of reach.
 */
import { Button } from 'antd';
import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import { createPortal } from 'react-dom';
import { HALL_GUIDE_OPEN_EVENT } from '../../../base/Hall/HallEvents';
import guideArt from './guideArt.json';
import { DESIGN_LEFT, DESIGN_TOP, type GuideLayout, HALL_CHAT_GUIDE_STEPS } from './guideLayout';
import { readHallChatGuideState, saveHallChatGuideState } from './guideState';
import { holdPage } from './holdPage';
import { type GuidePlace, useAnchor } from './useAnchor';
import './hallChatGuide.css';

interface HallChatGuideProps {
  groupNo: string;
  uid: string;
}

/**
 * x and y are in the coordinates of the whole drawing. The callout's drawn corner is taken off
 * when the picture is placed, so x = 1000 lies 20 pixels from the callout's left edge.
 */
interface Picture {
  src: string;
  x: number;
  y: number;
  w: number;
  h: number;
  rotation?: number;
}

/**
 * Maps a path such as './art/name.svg' to its URL, which is why the pictures are looked up with
 * that prefix before their src.
 */
const files = import.meta.glob<string>('./art/*.svg', { eager: true, query: '?url', import: 'default' });
const art: Record<string, Picture[]> = guideArt;

/** Leads a newcomer through the hall's buttons, once. */
export function HallChatGuide({ groupNo, uid }: HallChatGuideProps) {
  // The key makes another user or group mount a fresh Guide, so the stored state is read again and
  // no step is carried over. An empty id renders nothing.
  return !!groupNo && !!uid && <Guide key={`${uid} ${groupNo}`} groupNo={groupNo} uid={uid} />;
}

function Guide({ groupNo, uid }: HallChatGuideProps) {
  // Read once per mount: either stored state starts the guide closed, and no state starts it at
  // the first step.
  const [step, setStep] = useState(() => (readHallChatGuideState(uid) ? -1 : 0));
  useEffect(() => {
    const open = (event: CustomEvent<{ groupNo: string }>) => {
      // An event for another group is left as it is, so that it isn't marked as answered here.
      if (event.detail.groupNo !== groupNo) return;
      event.preventDefault();
      setStep(0);
    };
    window.addEventListener(HALL_GUIDE_OPEN_EVENT, open as EventListener);
    return () => window.removeEventListener(HALL_GUIDE_OPEN_EVENT, open as EventListener);
  }, [groupNo]);
  // With step -1 the lookup gives undefined, and useAnchor then clears its place.
  const place = useAnchor(groupNo, HALL_CHAT_GUIDE_STEPS[step]);
  // The step survives while its button is out of sight: the dialog unmounts, which frees the page,
  // and comes back at the same step.
  if (step < 0 || !place) return null;

  // The state is stored under the user alone, so an end in one group also keeps the guide from
  // opening by itself in the others.
  const end = (state: 'completed' | 'dismissed') => {
    saveHallChatGuideState(uid, state);
    setStep(-1);
  };
  const last = step === HALL_CHAT_GUIDE_STEPS.length - 1;
  return (
    <GuideDialog
      step={step}
      place={place}
      onNext={() => (last ? end('completed') : setStep(step + 1))}
      onDismiss={() => end('dismissed')}
    />
  );
}

interface GuideDialogProps {
  step: number;
  place: GuidePlace;
  onNext: () => void;
  onDismiss: () => void;
}

function GuideDialog({ step, place, onNext, onDismiss }: GuideDialogProps) {
  const { action, title, description } = HALL_CHAT_GUIDE_STEPS[step];
  const { anchor, layout } = place;
  const { left, top, width, height, compact, centerX } = layout;
  const rootRef = useRef<HTMLDivElement>(null);
  const nextRef = useRef<HTMLButtonElement>(null);
  // The page is held once per mount, but onDismiss is a new function with each render of Guide.
  // Escape goes through this ref to reach the latest one.
  const dismissRef = useRef(onDismiss);
  useEffect(() => {
    dismissRef.current = onDismiss;
  });
  // Layout effects run before the focus effect below, so holdPage still sees which element had the
  // focus before the guide took it. With no dependencies the hold lasts from step to step.
  useLayoutEffect(() => {
    const root = rootRef.current;
    return root ? holdPage(root, () => dismissRef.current()) : undefined;
  }, []);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each step begins at its button
  useEffect(() => nextRef.current?.focus(), [step]);

  const count = HALL_CHAT_GUIDE_STEPS.length;
  return createPortal(
    // biome-ignore lint/a11y/useKeyWithClickEvents: only keeps clicks from the page below
    <div
      ref={rootRef}
      className="zr-hall-guide"
      role="dialog"
      aria-modal="true"
      aria-labelledby="zr-hall-guide-title"
      aria-describedby="zr-hall-guide-text"
      data-guide-step={action}
      onClick={(event) => event.stopPropagation()}
    >
      <HallChatGuideSpotlight anchor={anchor} layout={layout} />
      <Button className="zr-hall-guide-close" onClick={onDismiss}>
        关闭引导
      </Button>
      <div
        className={compact ? 'zr-hall-guide-callout is-compact' : 'zr-hall-guide-callout'}
        style={{ left, top, width, height }}
      >
        <h2 id="zr-hall-guide-title" className="zr-visually-hidden">
          群聊引导：{title}（{step + 1}/{count}）
        </h2>
        <i className="zr-hall-guide-corner" style={{ left: centerX - left - 9 }} />
        {!compact && (
          <div key={action} className="zr-hall-guide-art">
            {art[action].map(({ src, x, y, w, h, rotation = 0 }) => (
              <img
                key={`${src} ${x} ${y}`}
                src={files[`./art/${src}`]}
                alt=""
                style={{
                  left: x - DESIGN_LEFT,
                  top: y - DESIGN_TOP,
                  width: w,
                  height: h,
                  rotate: `${rotation}deg`,
                }}
              />
            ))}
          </div>
        )}
        <div className="zr-hall-guide-words">
          <strong aria-hidden="true">
            {title}
            {HALL_CHAT_GUIDE_STEPS.map((one, index) => (
              <i key={one.action} className={index === step ? 'is-current' : ''} />
            ))}
          </strong>
          <p id="zr-hall-guide-text">{description}</p>
        </div>
        <Button ref={nextRef} type="primary" onClick={onNext}>
          {step === count - 1 ? '我知道了' : '下一步'}
        </Button>
      </div>
    </div>,
    document.body,
  );
}

interface HallChatGuideSpotlightProps {
  anchor: HTMLElement;
  layout: GuideLayout;
}

/**
 * The copy hangs under another parent, where style rules that depend on the button's surroundings
 * no longer match, so these values are written onto it directly.
 */
const copied = [
  'display',
  'width',
  'height',
  'background-image',
  'background-color',
  'mask-image',
  'mask-size',
  'mask-repeat',
  'mask-position',
  'fill',
  'stroke',
  'color',
];

/** A light on the button, with a copy of its icon, since the button itself lies in the dark. */
export function HallChatGuideSpotlight({ anchor, layout }: HallChatGuideSpotlightProps) {
  const lightRef = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    // The match that comes first in the document wins, not the first selector. A button without
    // any child element gets a light with no icon.
    const icon = anchor.querySelector('img, svg, [class*="icon"]') ?? anchor.firstElementChild;
    if (!icon) return;
    const copy = copyOf(icon);
    // React doesn't know of this node, so the cleanup has to remove it; otherwise a change of
    // button would leave the old icon beside the new one.
    lightRef.current?.append(copy);
    return () => copy.remove();
  }, [anchor]);
  const { centerX, centerY } = layout;
  return (
    <div
      ref={lightRef}
      className="zr-hall-guide-light"
      aria-hidden="true"
      style={{ left: centerX, top: centerY }}
    />
  );
}

function copyOf(icon: Element): Element {
  const copy = icon.cloneNode(true) as HTMLElement;
  // A deep clone has the same structure and both lists are in document order, so equal indexes
  // belong together: an svg with two paths gives three pairs, the svg itself at 0.
  const pairs = [icon, ...icon.querySelectorAll('*')];
  for (const [index, element] of [copy, ...copy.querySelectorAll<HTMLElement>('*')].entries()) {
    // Read from the original, since the copy isn't in the document yet and has no computed style
    // of its own.
    const style = getComputedStyle(pairs[index]);
    for (const name of copied) element.style.setProperty(name, style.getPropertyValue(name));
  }
  copy.removeAttribute('id');
  copy.setAttribute('tabindex', '-1');
  // Set after the loop, so that the icon's old placement, which came along with its classes,
  // doesn't shift it within the light.
  Object.assign(copy.style, { position: 'static', inset: 'auto', margin: '0', transform: 'none' });
  return copy;
}
