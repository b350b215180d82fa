import type { Section } from '../../Service/Section';
import { Sections } from '../List/Sections';
import './settingPage.css';

/** Sections on a page that scrolls, as the settings panel and its sub-pages show them. */
export function SettingPage({ sections }: { sections: Section[] }) {
  return (
    <div className="zr-settingpage">
      <Sections sections={sections} />
    </div>
  );
}
