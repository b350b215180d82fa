/*
 * Shows a certification application, or a certified guild, as titled lists of labels and values.
 * Both views turn blank values into a dash, build their lines as pairs and give them to Facts to
 * draw. Pictures are fetched by asset id through the repository, each with its own loading,
 * failure and retry. The guild view merges two records, taking the guild's own value before that
 * of the application.
 */
import { Button } from 'antd';
import type { ReactNode } from 'react';
import { formatBeijingDate } from '../../../base/Utils/beijingTime';
import type { GuildCertificationApplication, HallGuild } from '../../core/records/guild';
import { GuildState } from '../GuildState';
import { useAsset } from '../useAsset';
import type { CertificationRepository } from './CertificationFormVM';
import { statusLabels } from './rules';
import './details.css';

interface GuildAssetImageProps {
  assetId?: string;
  alt: string;
  className?: string;
  repository: CertificationRepository;
}

/** A picture that only its owner may see. */
export function GuildAssetImage({ assetId = '', alt, className, repository }: GuildAssetImageProps) {
  // The hook is called even without an id, because React needs the same hooks on every render; the
  // early returns may only follow it.
  const { url, error, loading, retry } = useAsset(assetId, (id) => repository.getMyGuildAsset(id));
  if (!assetId) return <span>未上传</span>;
  // A picture that is there goes before an error, so the failure text appears only when there is
  // nothing to show.
  if (url) return <img src={url} alt={alt} className={className} />;
  if (!error) return <span>正在加载…</span>;
  // Reached with an error and no picture. The button is disabled while a retry is running, so a
  // second click cannot start another.
  return (
    <span>
      预览加载失败
      <Button size="small" disabled={loading} onClick={retry}>
        重试
      </Button>
    </span>
  );
}

/**
 * The label is also the React key in Facts, so it must be unique within one list.
 */
type Line = [label: string, value: ReactNode];
/**
 * Missing, empty and blank values all become a dash: "  " gives "—", and " x " gives "x".
 */
const shown = (value?: string) => value?.trim() || '—';

function Facts({ title, lines }: { title: string; lines: Line[] }) {
  return (
    <section className="zr-guild-facts">
      <h4>{title}</h4>
      <dl>
        {lines.map(([label, value]) => (
          <div key={label}>
            <dt>{label}</dt>
            <dd>{value}</dd>
          </div>
        ))}
      </dl>
    </section>
  );
}

interface GuildCertificationDetailsProps {
  certification: GuildCertificationApplication;
  repository: CertificationRepository;
  onBack: () => void;
}

/**
 * Shows the application as it was handed in, whatever its status. The ID number comes from the
 * masked field, so the full one does not appear here.
 */
export function GuildCertificationDetails(props: GuildCertificationDetailsProps) {
  const { certification, repository, onBack } = props;
  const { guild_name, status, submitted_at } = certification;
  return (
    <div className="zr-guild-details">
      <div className="zr-guild-details-head">
        <h3>认证信息</h3>
        <GuildState status={status} label={statusLabels[status]} />
        <small>提交时间：{formatBeijingDate(submitted_at, '—')}</small>
      </div>
      <Facts
        title="公会信息"
        lines={[
          ['公会名称', shown(guild_name)],
          ['公会ID', shown(certification.platform_guild_id)],
          [
            '公会 LOGO',
            <GuildAssetImage
              key="logo"
              assetId={certification.logo_asset_id}
              alt={`${shown(guild_name)} 公会 LOGO`}
              className="zr-guild-logo"
              repository={repository}
            />,
          ],
        ]}
      />
      <Facts
        title="企业信息"
        lines={[
          ['公司名称', shown(certification.company_name)],
          ['法人姓名', shown(certification.legal_representative_name)],
          ['法人身份证号码', shown(certification.legal_representative_id_masked)],
          [
            '企业营业执照',
            <GuildAssetImage
              key="license"
              assetId={certification.license_asset_id}
              alt="企业营业执照预览"
              className="zr-guild-license"
              repository={repository}
            />,
          ],
        ]}
      />
      <Button block onClick={onBack}>
        返回认证状态
      </Button>
    </div>
  );
}

interface GuildInfoViewProps {
  certification?: GuildCertificationApplication;
  guild?: HallGuild;
  repository: CertificationRepository;
  /**
   * Without it the view has no button for going back.
   */
  onBack?: () => void;
}

export function GuildInfoView({ certification, guild, repository, onBack }: GuildInfoViewProps) {
  // Trims before choosing, so a guild name of spaces does not hide a good one: "  " in the guild
  // and "潮汐社" in the application give "潮汐社". If both are blank, the result is a dash.
  const either = (name: 'guild_name' | 'platform_guild_id' | 'company_name') =>
    shown(guild?.[name]?.trim() || certification?.[name]);
  const lines: Line[] = [
    ['公会名称', either('guild_name')],
    ['公会ID', either('platform_guild_id')],
    ['公司名称', either('company_name')],
  ];
  // Only the guild record has this count. Without a guild the line is left out, as a zero would
  // claim something unknown.
  if (guild) lines.push(['已绑定群聊', `${guild.active_group_count} 个`]);
  // The logo is taken from the application alone, so a guild shown without one reads "未上传" here.
  lines.push([
    '公会 LOGO',
    <GuildAssetImage
      key="logo"
      assetId={certification?.logo_asset_id}
      alt={`${either('guild_name')} 公会 LOGO`}
      className="zr-guild-logo"
      repository={repository}
    />,
  ]);
  // The badge is fixed and not derived from either record, so this view is meant for guilds that
  // are certified. The date prefers the guild's `verified_at` and falls back to the time of the
  // review.
  return (
    <div className="zr-guild-details">
      <div className="zr-guild-details-head">
        <h3>公会信息</h3>
        <GuildState status="APPROVED" label="已认证" />
        <small>认证时间：{formatBeijingDate(guild?.verified_at || certification?.reviewed_at, '—')}</small>
      </div>
      <Facts title="基础信息" lines={lines} />
      {onBack && (
        <Button block onClick={onBack}>
          返回认证状态
        </Button>
      )}
    </div>
  );
}
