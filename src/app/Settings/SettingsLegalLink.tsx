import { Icon } from '../../base/Components/Look/Icon';

/** A row that opens a legal text, as far as this installation names its address. */
export function SettingsLegalLink({ title, address }: { title: string; address: string }) {
  const href = address.trim();
  const className = 'zr-settings-row is-link';
  if (!href) {
    return (
      <button type="button" className={className} disabled title={`${title}地址尚未配置`}>
        {title}
      </button>
    );
  }
  return (
    <a className={className} href={href} target="_blank" rel="noopener noreferrer">
      {title}
      <Icon name="right" size={16} />
    </a>
  );
}
