import { BubbleSpriteCanvas, type BubbleSpriteProps } from './BubbleSpriteCanvas';
import { SpriteAnimationCanvas, type SpriteCanvasProps } from './SpriteAnimationCanvas';

/** Draws the frames of a release: in a bubble for as long as it is in sight, elsewhere once or in a loop. */
export function SpriteAnimation({ rightSource, ...props }: SpriteCanvasProps & BubbleSpriteProps) {
  if (props.presentation !== 'bubble') return <SpriteAnimationCanvas {...props} />;
  const { release, className, poster, alt, mirrored, atlasURL, playbackKey } = props;
  const bubble = { release, className, poster, alt, mirrored, atlasURL, rightSource };
  return <BubbleSpriteCanvas key={playbackKey} {...bubble} />;
}
