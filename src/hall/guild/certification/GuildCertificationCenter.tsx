/*
 * Loads the guilds and certification applications of the current user and shows them either as one
 * standing or as a full list, with a form for certifying. CenterVM holds the state and notifies
 * its listeners; the components below read it and call back into it. A full load resets what is
 * open, while a refresh after a group signal replaces the lists and keeps the open form or
 * details. Content picks the view in a fixed order: error, loading, details, and then the list or
 * the standing. The form is drawn beside Content, from `editing`.
 */
import { Button } from 'antd';
import { type ReactNode, useState } from 'react';
import { Icon, type IconName } from '../../../base/Components/Look/Icon';
import { Island } from '../../../base/Components/Look/Island';
import { Failed, Loading } from '../../../base/Components/Look/States';
import { LatestRead } from '../../../base/Service/LatestRead';
import { Provider, ProviderListener } from '../../../base/Service/Provider';
import { HallApiClient } from '../../core/api/HallApiClient';
import { hallRequestErrorText } from '../../core/api/HallApiError';
import type { GuildCertificationApplication, HallGuild } from '../../core/records/guild';
import { subscribeHallGroupChanges } from '../../core/signals';
import { useNextFocus } from '../../core/views/useNextFocus';
import { GuildState } from '../GuildState';
import type { CertificationRepository } from './CertificationFormVM';
import { GuildCertificationDetails, GuildInfoView } from './details';
import { GuildCertificationForm } from './GuildCertificationForm';
import {
  blankCertification,
  guildOfApplication,
  isRefused,
  type Standing,
  standingOf,
  statusLabels,
} from './rules';
import './guildCertificationCenter.css';

interface GuildCertificationCenterProps {
  repository?: CertificationRepository;
  /** "settings" shows where the user stands, "route" all that there is. */
  variant?: 'route' | 'settings';
  compact?: boolean;
  onExit?: () => void;
  onSubmittingChange?: (submitting: boolean) => void;
}

/**
 * A certification cannot be shown without its application. A guild can, since it may be certified
 * with no application at hand, so both of its fields are optional.
 */
type Details =
  | { kind: 'certification'; application: GuildCertificationApplication }
  | { kind: 'guild'; application?: GuildCertificationApplication; guild?: HallGuild };

export class CenterVM extends ProviderListener {
  guilds: HallGuild[] = [];
  applications: GuildCertificationApplication[] = [];
  /** What the form is about, while it is open. */
  editing?: GuildCertificationApplication;
  details?: Details;
  /**
   * Turns true with the first answer that passes through `take` and is not set back. Until then
   * Content shows the loading view.
   */
  loaded = false;
  readonly read = new LatestRead(() => this.notifyListener());
  /**
   * Does nothing until didMount puts the real unsubscribe here, so didUnMount can call it in
   * either case.
   */
  private stop = () => {};

  constructor(readonly repository: CertificationRepository) {
    super();
  }

  override didMount(): void {
    this.load();
    this.stop = subscribeHallGroupChanges((_, sections) => {
      // The review has come to an end while somebody waits for it. What is open by then stays.
      if (!sections.includes('guild')) return;
      // Only a view that already stands may keep what is open. If the signal comes before the
      // first answer, `list` alone would leave `loaded` false and the loading view in place, so
      // `take` has to receive it.
      const isShown = this.loaded && !this.read.loading;
      void this.read.refresh(this.ask, isShown ? this.list : this.take, hallRequestErrorText);
    });
  }

  /**
   * Ends the subscription before the read is dropped, so that no signal can start another refresh
   * after it.
   */
  override didUnMount(): void {
    this.stop();
    this.read.drop();
  }

  /**
   * An arrow property, because it is handed on bare as `reload` and `onRetry` and must keep its
   * `this`. It goes through `take`, so it closes open details and the open form once the answer is
   * there.
   */
  readonly load = (): void => void this.read.run(this.ask, this.take, hallRequestErrorText);

  /**
   * Both requests run side by side and count as one: if either fails, the whole read fails and
   * neither list is replaced, so guilds and applications come from the same round.
   */
  private readonly ask = () =>
    Promise.all([this.repository.getMyGuilds(), this.repository.getMyGuildCertifications()]);

  /**
   * Replaces the data and leaves `editing` alone. The form is keyed by the record it was opened
   * with, so a new object here would risk what has been typed.
   */
  private readonly list = ([guilds, applications]: Awaited<ReturnType<typeof this.ask>>): void => {
    this.guilds = guilds.items;
    this.applications = applications.items;
    // The details carry a record from an earlier answer, so the new one is looked up by id. If the
    // id is no longer listed, the details stay as they were.
    const id = this.details?.application?.application_id;
    const fresh = this.applications.find(({ application_id }) => application_id === id);
    // What is being read tells what has become of it.
    if (this.details && fresh) this.details = { ...this.details, application: fresh };
  };

  private readonly take = (answer: Awaited<ReturnType<typeof this.ask>>): void => {
    this.list(answer);
    this.details = undefined;
    // Somebody with neither guilds nor applications gets an empty form at once; a single guild or
    // application is enough to start without one.
    this.editing = this.guilds.length || this.applications.length ? undefined : blankCertification;
    this.loaded = true;
  };

  /**
   * Loads again because the form may have stored something before it was left. With both lists
   * still empty, `take` then opens a blank form anew.
   */
  readonly leaveForm = (): void => {
    this.editing = undefined;
    this.load();
  };

  /**
   * Clears the details as well, since the form takes precedence over them and they would otherwise
   * come back once it closes.
   */
  edit(application: GuildCertificationApplication): void {
    this.editing = application;
    this.details = undefined;
    this.notifyListener();
  }

  show(details?: Details): void {
    this.details = details;
    this.notifyListener();
  }
}

/** Where somebody certifies a guild and follows what becomes of it. */
export function GuildCertificationCenter(props: GuildCertificationCenterProps) {
  const { variant = 'route', compact = false, onExit, onSubmittingChange } = props;
  // Kept in state so that a default client is made once and not on each render. A `repository`
  // passed in later is not picked up.
  const [repository] = useState(() => props.repository ?? new HallApiClient());
  const isRoute = variant === 'route';
  // The form depends on `editing` and the read error, not on loading. During a reload it therefore
  // stays mounted until `take` clears `editing`.
  return (
    <Provider
      create={() => new CenterVM(repository)}
      render={(vm) => (
        <Center vm={vm} className={`zr-guild-center is-${variant}${compact ? ' is-compact' : ''}`}>
          <header>
            {isRoute && (
              <span className="zr-guild-center-icon">
                <Icon name="shield" size={20} />
              </span>
            )}
            <h2>公会认证</h2>
            {isRoute && <p>认证属于当前账号，通过后可绑定到你创建的群聊</p>}
          </header>
          <Content vm={vm} isRoute={isRoute} onExit={onExit} />
          {vm.editing && !vm.read.error && (
            <GuildCertificationForm
              certification={vm.editing}
              repository={repository}
              reload={vm.load}
              onCancel={vm.leaveForm}
              onSubmittingChange={onSubmittingChange}
            />
          )}
        </Center>
      )}
    />
  );
}

/**
 * A component of its own because the hook needs the view model, which exists only inside the
 * provider's render. The names follow what is on screen: the form comes before details, and
 * details before loading.
 */
function Center({ vm, className, children }: { vm: CenterVM; className: string; children: ReactNode }) {
  const { editing, details, read } = vm;
  const place = useNextFocus(editing ? 'form' : details ? 'details' : read.loading ? 'loading' : '');
  return (
    <div ref={place} className={className}>
      {children}
    </div>
  );
}

interface ContentProps {
  vm: CenterVM;
  isRoute: boolean;
  onExit?: () => void;
}

function Content({ vm, isRoute, onExit }: ContentProps) {
  const { read, details, editing, repository } = vm;
  // The error is tested first, so that a failed first load offers a retry; `loaded` is still false
  // then, and the next line would show loading for good.
  if (read.error) return <Failed message={read.error} onRetry={vm.load} />;
  if (read.loading || !vm.loaded) return <Loading text="正在加载公会资料…" />;
  const back = () => vm.show();
  if (details && !editing) {
    return details.kind === 'certification' ? (
      <GuildCertificationDetails certification={details.application} repository={repository} onBack={back} />
    ) : (
      <GuildInfoView
        certification={details.application}
        guild={details.guild}
        repository={repository}
        onBack={back}
      />
    );
  }
  // The route keeps its list visible beside an open form; the settings variant gives way to the
  // form on the next line.
  if (isRoute) return <Everything vm={vm} />;
  if (editing) return null;
  const standing = standingOf(vm.guilds, vm.applications);
  const { draft } = standing;
  // An unfinished draft goes before any outcome. standingOf decides whether there is one to offer:
  // a draft after a refusal counts, a draft beside an active guild does not.
  if (draft) {
    return (
      <Panel icon="edit" title="未认证" text={['公会基础资料已保存。', '可继续填写企业信息完成认证']}>
        <Button type="primary" onClick={() => vm.edit(draft)}>
          继续认证
        </Button>
      </Panel>
    );
  }
  return <Result vm={vm} standing={standing} onExit={onExit} />;
}

/**
 * The `!` marks below rely on standingOf handing over an application with "pending" and
 * "rejected". Only "approved" is treated as possibly lacking one.
 */
function Result({ vm, standing, onExit }: { vm: CenterVM; standing: Standing; onExit?: () => void }) {
  const { outcome, application, guild } = standing;
  switch (outcome) {
    case 'approved':
      // The guild named by the standing is preferred; without one, it is looked up among the
      // loaded guilds by the application.
      return (
        <Panel
          icon="check"
          tone="success"
          title="认证成功"
          text={['公会资质核验完成，企业认证生效，', '可正常使用公会全部管理权限']}
        >
          <Button
            onClick={() =>
              vm.show({
                kind: 'guild',
                application,
                guild: guild ?? guildOfApplication(vm.guilds, application),
              })
            }
          >
            查看公会信息
          </Button>
        </Panel>
      );
    case 'pending':
      return (
        <Panel
          icon="clock"
          tone="lamp"
          title="认证中"
          text={['认证资料已提交，正在审核中。', '审核结果将通过系统消息通知您']}
        >
          <Button onClick={() => vm.show({ kind: 'certification', application: application! })}>
            查看认证信息
          </Button>
        </Panel>
      );
    // Revoked certifications arrive here too. An empty reason falls back to the general sentence
    // just as a missing one does.
    case 'rejected':
      return (
        <Panel
          icon="alert"
          tone="danger"
          title="认证失败"
          text={[application!.review_reason || '认证资料未通过审核，请修改后重新提交。']}
        >
          <Button onClick={onExit}>返回群聊</Button>
          <Button type="primary" onClick={() => vm.edit(application!)}>
            重新认证
          </Button>
        </Panel>
      );
    // `take` opens a form when both lists are empty, so this is reached in other ways, for
    // instance when a refresh through `list` empties them.
    default:
      return <p className="zr-guild-center-none">暂无可查看的公会认证资料</p>;
  }
}

interface PanelProps {
  icon: IconName;
  tone?: 'success' | 'lamp' | 'danger';
  title: string;
  /**
   * Each entry becomes a line of its own and also serves as its React key, so no two entries of
   * one panel may be equal.
   */
  text: string[];
  children: React.ReactNode;
}

function Panel({ icon, tone = 'lamp', title, text, children }: PanelProps) {
  // A refusal is announced by screen readers at once as an alert; the other tones are polite
  // status messages.
  return (
    <div className={`zr-guild-result is-${tone}`} role={tone === 'danger' ? 'alert' : 'status'}>
      <span className="zr-guild-result-art">
        <Island form="empty" />
        <i>
          <Icon name={icon} size={22} />
        </i>
      </span>
      <h3>{title}</h3>
      <p>
        {text.map((line) => (
          <span key={line}>{line}</span>
        ))}
      </p>
      <div>{children}</div>
    </div>
  );
}

/** All guilds and applications, for whoever has several. */
function Everything({ vm }: { vm: CenterVM }) {
  const { guilds, applications, editing } = vm;
  // One draft blocks every other start. With one UNSUBMITTED and one REJECTED application, only
  // the draft gets a button, and the foot offers no new certification. A PENDING one blocks
  // nothing.
  const hasDraft = applications.some(({ status }) => status === 'UNSUBMITTED');
  return (
    <>
      <ul className="zr-guild-cards">
        {guilds.map((guild) => (
          <li key={guild.guild_id}>
            <strong>{guild.guild_name}</strong>
            <p>公会ID：{guild.platform_guild_id || '—'}</p>
            <p>已绑定 {guild.active_group_count} 个群聊</p>
          </li>
        ))}
        {applications.map((application) => {
          const { application_id, status, guild_name, review_reason } = application;
          const isDraft = status === 'UNSUBMITTED';
          return (
            <li key={application_id}>
              <strong>{guild_name || '公会认证申请'}</strong>
              <GuildState status={status} label={statusLabels[status]} />
              {review_reason && <p>{review_reason}</p>}
              {(isDraft || (isRefused(application) && !hasDraft)) && (
                <Button size="small" onClick={() => vm.edit(application)}>
                  {isDraft ? '继续认证' : '重新提交'}
                </Button>
              )}
            </li>
          );
        })}
      </ul>
      <div className="zr-guild-center-foot">
        {applications.some(({ status }) => status === 'PENDING') && (
          <p>已有资料正在审核；你仍可继续认证其他公会。</p>
        )}
        {!editing && !hasDraft && (
          <Button type="primary" onClick={() => vm.edit(blankCertification)}>
            认证新的公会
          </Button>
        )}
      </div>
    </>
  );
}
