/*
 * Holds the guide's steps and works out where a step's callout stands for a given button and
 * window. It first tries the drawn place, moved along with the button, and falls back to a smaller
 * callout under the button when that doesn't fit. The result depends on the arguments alone;
 * nothing is read from the page.
 */
import type { HallAction } from '../../../base/Hall/HallEvents';

export interface GuideStep {
  action: HallAction;
  title: string;
  description: string;
  /** Where the button's middle stood when its picture was drawn. */
  designCenterX: number;
}

/**
 * The guide shows the steps in this order.
 */
export const HALL_CHAT_GUIDE_STEPS: GuideStep[] = [
  {
    action: 'thanks',
    title: '感谢',
    description: '选择想要感谢的主播，编辑并发送感谢信息。',
    designCenterX: 1151,
  },
  { action: 'report', title: '报备', description: '全麦、收光、黑麦等事项的报备。', designCenterX: 1201 },
  { action: 'tasks', title: '过任务', description: '完成主播特定任务。', designCenterX: 1253 },
  { action: 'leave', title: '离场', description: '排麦期间，主播离场报备。', designCenterX: 1306.002 },
  { action: 'reminders', title: '提醒上麦', description: '提醒麦上成员。', designCenterX: 1358 },
];

/** In the drawings: the callout's corner, and the height of the buttons' middle. */
export const DESIGN_LEFT = 980;
export const DESIGN_TOP = 48;
const DESIGN_CENTER_Y = 41;

const WIDTH = 416;
const HEIGHT = 286;
const COMPACT_HEIGHT = 180;
const EDGE = 8;

export interface GuideLayout {
  centerX: number;
  centerY: number;
  left: number;
  top: number;
  width: number;
  height: number;
  /** No room for the picture. */
  compact: boolean;
}

type Box = Pick<DOMRect, 'left' | 'top' | 'width' | 'height'>;

/** Where the callout of a button stands; nothing while the button isn't wholly in sight. */
export function guideLayout(
  { left: x, top: y, width: w, height: h }: Box,
  designCenterX: number,
  window: { width: number; height: number },
): GuideLayout | undefined {
  const { width: W, height: H } = window;
  const known = [x, y, w, h, designCenterX, W, H].every(Number.isFinite);
  if (!known || w <= 0 || h <= 0 || W < 80 || H < 160) return undefined;
  // Touching an edge still counts as in sight; one pixel beyond it doesn't.
  if (x < 0 || y < 0 || x + w > W || y + h > H) return undefined;
  const centerX = x + w / 2;
  const centerY = y + h / 2;
  // Keeps the drawn distance between button and callout: a middle at 1251 for a button drawn at
  // 1151 moves the left side from 980 to 1080.
  const designLeft = centerX - designCenterX + DESIGN_LEFT;
  const designTop = centerY - DESIGN_CENTER_Y + DESIGN_TOP;
  const compact =
    designLeft < EDGE || designLeft + WIDTH > W - EDGE || designTop < EDGE || designTop + HEIGHT > H - EDGE;
  // This narrows compact callouts only, since the full size needs a window of at least 432. A
  // window of 300 gives 284.
  const width = Math.min(WIDTH, W - 2 * EDGE);
  const height = compact ? COMPACT_HEIGHT : HEIGHT;
  // The near edge is applied last and wins when there is too little room: a height of 180 in a
  // window of 160 starts at 8.
  const within = (value: number, size: number, room: number) =>
    Math.max(EDGE, Math.min(value, room - size - EDGE));
  return {
    centerX,
    centerY,
    left: compact ? within(centerX - width / 2, width, W) : designLeft,
    top: compact ? within(centerY + 45, height, H) : designTop,
    width,
    height,
    compact,
  };
}
