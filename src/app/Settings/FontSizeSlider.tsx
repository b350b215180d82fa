/*
 * Draws a row of nine ticks with a native range input, which reports the chosen step as a number;
 * the parent holds the value.
 */
import { standardFontScaleStep } from '../../base/Components/Look/appearance';

const steps = [0, 1, 2, 3, 4, 5, 6, 7, 8];
/**
 * The middle mark moves with standardFontScaleStep. A step without a mark gives undefined, and the
 * input then has no aria-valuetext.
 */
const marks: Record<number, string> = { 0: '小', [standardFontScaleStep]: '标准', 8: '大' };

interface FontSizeSliderProps {
  step: number;
  onChange: (step: number) => void;
}

/** The browser's own slider takes pointer and keys, unseen over the drawn one. */
export function FontSizeSlider({ step, onChange }: FontSizeSliderProps) {
  // At step 3 the ticks 0 to 2 are active and 3 is the thumb; at step 0 tick 0 is both.
  return (
    <div className="zr-settings-slider">
      <input
        type="range"
        aria-label="字体大小"
        aria-valuetext={marks[step]}
        min={steps[0]}
        max={steps.at(-1)}
        value={step}
        onChange={(event) => onChange(event.target.valueAsNumber)}
      />
      <span className="zr-settings-slider-track" aria-hidden="true">
        {steps.map((tick) => (
          <span
            key={tick}
            className={`zr-settings-slider-tick${tick === 0 || tick < step ? ' is-active' : ''}${tick === step ? ' is-thumb' : ''}`}
          >
            {marks[tick]}
          </span>
        ))}
      </span>
    </div>
  );
}
