/*
 * Lets the user choose the appearance and the font size, and shows the language as a fixed value.
 * Both choices start from what the appearance module reads and are handed back to it on each
 * change, without a save button. The local state exists to redraw the controls.
 */
import { Select } from 'antd';
import { useEffect, useState } from 'react';
import {
  type AppearanceMode,
  applyAppearanceMode,
  readAppearanceMode,
  readFontScaleStep,
  saveAppearanceMode,
  saveFontScaleStep,
} from '../../base/Components/Look/appearance';
import { FontSizeSlider } from './FontSizeSlider';
import { SettingsSelectArrows } from './SettingsControls';
import { SettingsHeading, SettingsRow } from './SettingsRow';

const modes: { value: AppearanceMode; label: string }[] = [
  { value: 'system', label: '跟随系统' },
  { value: 'light', label: '浅色模式' },
  { value: 'dark', label: '深色模式' },
];
/**
 * The disabled Select still needs this entry, since it finds the label for its value among the
 * options.
 */
const languages = [{ value: 'zh-CN', label: '简体中文' }];

export function GeneralSettingsSection() {
  // Both readers are passed uncalled, so React runs them for the first render and not on later
  // ones.
  const [mode, setMode] = useState(readAppearanceMode);
  const [step, setStep] = useState(readFontScaleStep);

  // Runs after mounting and reads the stored mode itself. A fixed light or dark mode is left
  // alone; choosing the system mode later goes through chooseMode.
  useEffect(() => {
    // The system may have changed unheard since.
    if (readAppearanceMode() === 'system') applyAppearanceMode('system');
  }, []);

  // The state moves the control, the save hands the choice on; without the first the Select would
  // go on showing the old mode.
  const chooseMode = (chosen: AppearanceMode) => {
    setMode(chosen);
    saveAppearanceMode(chosen);
  };
  const chooseStep = (chosen: number) => {
    setStep(chosen);
    saveFontScaleStep(chosen);
  };

  return (
    <>
      <SettingsHeading>通用</SettingsHeading>
      <div className="zr-settings-card">
        <SettingsRow
          title="外观设置"
          control={
            <Select
              className="zr-settings-select"
              aria-label="外观设置"
              value={mode}
              options={modes}
              suffixIcon={<SettingsSelectArrows />}
              onChange={chooseMode}
            />
          }
        />
        <SettingsRow title="字体大小" control={<FontSizeSlider step={step} onChange={chooseStep} />} />
        <SettingsRow
          title="语言"
          control={
            <Select
              className="zr-settings-select"
              aria-label="语言"
              disabled
              value="zh-CN"
              options={languages}
              suffixIcon={<SettingsSelectArrows />}
            />
          }
        />
      </div>
    </>
  );
}
