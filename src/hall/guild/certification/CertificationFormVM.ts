/*
 * Holds the state of a certification form in two steps: typed values, chosen pictures, the step,
 * the error and whether a request is running. `save` stores the first step as a draft and `submit`
 * hands everything in. Both check the values, then leave the work to `run`, which guards `busy`,
 * turns failures into a text and catches up after a 404 or 409. Pictures go up on the way, through
 * assetOf. `application` is what the service last told, and the next request takes its id and
 * version from there.
 */
import { ProviderListener } from '../../../base/Service/Provider';
import type { HallApiClient } from '../../core/api/HallApiClient';
import { HallApiError, hallRequestErrorText } from '../../core/api/HallApiError';
import type { GuildCertificationApplication } from '../../core/records/guild';
import { attemptFor, type HallRequestAttempt } from '../../core/requestIds';
import {
  type AssetPurpose,
  type CertificationValues,
  companyFault,
  guildFault,
  isReadyForCompany,
  normalized,
  pictureFault,
  valuesOf,
} from './rules';

export type CertificationRepository = Pick<
  HallApiClient,
  | 'getMyGuilds'
  | 'getMyGuildCertifications'
  | 'uploadGuildAsset'
  | 'saveGuildCertificationDraft'
  | 'submitGuildCertificationDraft'
  | 'submitGuildCertification'
  | 'getMyGuildAsset'
>;

export interface FormHost {
  /** Something was submitted: whoever shows the form reads again. */
  reload: () => void;
  /**
   * Means leaving the form: also called after a save with "finish".
   */
  onCancel: () => void;
  onSubmittingChange?: (submitting: boolean) => void;
}

/** A guild in the making. What failed is repeated under its old name, with the pictures that already went up. */
export class CertificationFormVM extends ProviderListener {
  values: CertificationValues;
  step: 1 | 2;
  error = '';
  busy = false;
  readonly files: Partial<Record<AssetPurpose, File>> = {};
  /**
   * Ids of the pictures in `files` that have gone up. An id is good only for the file chosen now,
   * so `choose` deletes it.
   */
  private uploaded: Partial<Record<AssetPurpose, string>> = {};
  /**
   * The attempts last made, kept after a failure so that attemptFor can compare the next body with
   * them, and dropped after a success.
   */
  private saving?: HallRequestAttempt;
  private sending?: HallRequestAttempt;
  /**
   * Set once the form is off the page; answers that come later no longer reach the host or the
   * listeners.
   */
  private gone = false;

  constructor(
    public application: GuildCertificationApplication,
    readonly repository: CertificationRepository,
    private readonly host: () => FormHost,
  ) {
    super();
    this.values = valuesOf(application);
    this.step = isReadyForCompany(application) ? 2 : 1;
  }

  override didMount(): void {
    this.gone = false;
  }

  override didUnMount(): void {
    this.gone = true;
  }

  /** Something would be lost with the form. */
  get isWritten(): boolean {
    const { application, files, uploaded } = this;
    // A picture that went up but isn't named in the application yet still counts as unsaved.
    const isSaved = (purpose: AssetPurpose) =>
      !files[purpose] || (!!uploaded[purpose] && uploaded[purpose] === application[`${purpose}_asset_id`]);
    // Compared as text, so `normalized` and `valuesOf` have to give their fields in the same
    // order.
    const isStored = JSON.stringify(normalized(this.values)) === JSON.stringify(valuesOf(application));
    return !isStored || !isSaved('logo') || !isSaved('license');
  }

  type(change: Partial<CertificationValues>): void {
    this.values = { ...this.values, ...change };
    this.fail('');
  }

  choose(purpose: AssetPurpose, file: File | undefined): void {
    // No file means nothing was picked, and the earlier picture stays. It also stays when the new
    // one has a fault.
    if (!file) return;
    const fault = pictureFault(purpose, file);
    if (!fault) {
      this.files[purpose] = file;
      // Otherwise assetOf would send the id of the earlier picture.
      delete this.uploaded[purpose];
      this.saving = undefined;
      this.sending = undefined;
    }
    this.fail(fault);
  }

  readonly back = (): void => {
    this.step = 1;
    this.fail('');
  };

  readonly cancel = (): void => {
    if (!this.busy) this.host().onCancel();
  };

  /** The first step: "continue" goes on to the second, "finish" leaves. */
  async save(mode: 'continue' | 'finish'): Promise<void> {
    if (this.busy) return;
    const values = normalized(this.values);
    const fault = guildFault(values, this.has('logo'));
    if (fault) return this.fail(fault);
    const saved = await this.run(async () => {
      const { application_id: id, status, version } = this.application;
      const isDraft = status === 'UNSUBMITTED';
      // A draft "a" at version 2 is saved under its own id with base 2. With any other status "a"
      // is only named as the predecessor and the base is 0, as for a form without an id.
      const body = {
        ...(id && (isDraft ? { application_id: id } : { previous_application_id: id })),
        base_version: id && isDraft ? version : '0',
        guild_name: values.guildName,
        platform_guild_id: values.platformGuildId,
        logo_asset_id: await this.assetOf('logo'),
      };
      // The body already holds the logo's id, so the upload has to come first. The attempt is kept
      // before the request leaves, so a failure still finds it at the next press.
      this.saving = attemptFor(this.saving, JSON.stringify(body));
      const request_id = this.saving.requestId;
      const answer = await this.repository.saveGuildCertificationDraft({ request_id, ...body });
      // Laid over the old application, so fields the answer lacks stay known.
      this.application = { ...this.application, ...answer };
      this.saving = undefined;
      // The draft has moved on, so an earlier attempt to submit no longer fits.
      this.sending = undefined;
      if (mode === 'continue') this.step = 2;
    });
    if (saved && mode === 'finish') this.host().onCancel();
  }

  async submit(): Promise<void> {
    if (this.busy) return;
    const values = normalized(this.values);
    const first = guildFault(values, this.has('logo'));
    const fault = first || companyFault(values, this.has('logo') && this.has('license'));
    if (fault) {
      // Takes the user to the step where the fault can be mended; the first step goes before the
      // second.
      this.step = first ? 1 : 2;
      return this.fail(fault);
    }
    const sent = await this.run(async () => {
      // Both go up at once. If one fails, the other may still finish, and its id is kept for the
      // next press.
      const [logo_asset_id, license_asset_id] = await Promise.all([
        this.assetOf('logo'),
        this.assetOf('license'),
      ]);
      const { application_id: id, target_guild_id, version: base_version } = this.application;
      const body = {
        ...(target_guild_id && { target_guild_id }),
        company_name: values.companyName,
        guild_name: values.guildName,
        platform_guild_id: values.platformGuildId,
        logo_asset_id,
        license_asset_id,
        legal_representative_name: values.legalRepresentativeName,
        legal_representative_id: values.legalRepresentativeId,
      };
      // `base_version` isn't in this body, so a newer version alone doesn't change the text that
      // attemptFor compares.
      this.sending = attemptFor(this.sending, JSON.stringify(body));
      const request = { request_id: this.sending.requestId, ...body };
      this.application = await (id
        ? this.repository.submitGuildCertificationDraft(id, { ...request, base_version })
        : this.repository.submitGuildCertification(request));
      this.sending = undefined;
      // Only after a success: the ID number and the pictures leave the form, while after a failure
      // they stay for the next press.
      this.values = { ...this.values, legalRepresentativeId: '' };
      this.uploaded = {};
      delete this.files.logo;
      delete this.files.license;
    });
    if (sent) this.host().reload();
  }

  private has(purpose: AssetPurpose): boolean {
    return !!(this.files[purpose] || this.application[`${purpose}_asset_id`]);
  }

  /**
   * A chosen file goes before the stored picture. Its id is remembered as soon as it is up, so a
   * save that fails later doesn't upload it again.
   */
  private async assetOf(purpose: AssetPurpose): Promise<string> {
    const file = this.files[purpose];
    if (!file) return this.application[`${purpose}_asset_id`] ?? '';
    const known = this.uploaded[purpose];
    if (known) return known;
    const { asset_id } = await this.repository.uploadGuildAsset(purpose, file);
    this.uploaded[purpose] = asset_id;
    return asset_id;
  }

  /** Whether it went well and somebody is still there to hear of it. */
  private async run(work: () => Promise<void>): Promise<boolean> {
    const tell = (busy: boolean) => {
      this.busy = busy;
      // `busy` is set even then, or a form that is mounted again would stay locked.
      if (this.gone) return;
      this.host().onSubmittingChange?.(busy);
      this.notifyListener();
    };
    // The empty error is also the sign of success at the end, so hallRequestErrorText has to
    // return some text for every failure.
    this.error = '';
    tell(true);
    try {
      await work();
    } catch (failure) {
      this.error = hallRequestErrorText(failure);
      const { status } = HallApiError.from(failure);
      // Still busy here, so no press can come between. If the look-up fails as well, the first
      // error is the one that remains.
      if (status === 409 || status === 404) await this.catchUp().catch(() => {});
    }
    tell(false);
    return !this.error && !this.gone;
  }

  /**
   * The draft was saved or handed in meanwhile: in another window, or by a request whose answer got lost. With its
   * version, the next press saves what is typed.
   */
  private async catchUp(): Promise<void> {
    const { application_id: id } = this.application;
    if (!id) return;
    const { items } = await this.repository.getMyGuildCertifications();
    const found = items.find((item) => item.application_id === id);
    // `values` isn't touched, so what was typed stays. With another status, or when the draft is
    // no longer listed, the host reads again instead.
    if (found?.status === this.application.status) this.application = found;
    else if (!this.gone) this.host().reload();
  }

  /**
   * An empty text clears the error; the listeners are told in either case, which `type` and `back`
   * rely on to show their change.
   */
  private fail(error: string): void {
    this.error = error;
    this.notifyListener();
  }
}
