import { toast } from '../../base/Components/Look/toast';
import { ProviderListener } from '../../base/Service/Provider';
import { failureMessage, logFailure } from '../../base/Utils/Failure';
import { LabelService } from './LabelService';
import { labelsOfUser, type UserLabel } from './userLabels';

/** One friend's labels, and the choice of others while the popover is open. */
export class UserLabelsVM extends ProviderListener {
  labels: UserLabel[] = [];
  selectedIDs: number[] = [];
  open = false;
  loading = false;
  /** Nothing can be closed or begun meanwhile. */
  saving = false;
  loadError = '';
  /** What was ticked before the user changed anything. */
  private readIDs: number[] = [];
  /** Number of the latest reading; an older one's reply is out of date. */
  private readSequence = 0;

  constructor(
    readonly uid: string,
    private readonly service = new LabelService(),
  ) {
    super();
  }

  override didMount(): void {
    this.readQuietly();
  }

  override didUnMount(): void {
    this.readSequence += 1;
  }

  get names(): string[] {
    return labelsOfUser(this.labels, this.uid).map(({ name }) => name);
  }

  async show(): Promise<void> {
    this.open = true;
    this.loading = true;
    this.loadError = '';
    this.notifyListener();
    const sequence = this.nextRead();
    try {
      this.take(sequence, await this.service.list());
    } catch (failure) {
      if (sequence === this.readSequence) {
        this.loadError = failureMessage(failure, '标签加载失败，请重试');
      }
    }
    if (sequence !== this.readSequence) return;
    this.loading = false;
    this.notifyListener();
  }

  hide(): void {
    if (this.saving) return;
    this.nextRead();
    this.open = false;
    this.loading = false;
    this.notifyListener();
  }

  toggle(id: number): void {
    const others = this.selectedIDs.filter((selected) => selected !== id);
    this.selectedIDs = others.length < this.selectedIDs.length ? others : [...others, id];
    this.notifyListener();
  }

  /** A new label that holds this friend at once. */
  create(name: string): Promise<boolean> {
    return this.save('创建标签失败', async () => {
      await this.service.create(name, [this.uid]);
      await this.readQuietly();
    });
  }

  async confirm(): Promise<void> {
    if (this.loading || this.loadError) return;
    const saved = await this.save('保存标签失败', async () => {
      await this.service.setUserLabels(this.uid, this.selectedIDs, this.readIDs);
      await this.readQuietly();
    });
    if (saved) this.hide();
  }

  /** Whether it went well; a failure has been told. */
  private async save(failed: string, work: () => Promise<void>): Promise<boolean> {
    if (this.saving) return false;
    this.saving = true;
    this.notifyListener();
    let done = false;
    try {
      await work();
      done = true;
    } catch (failure) {
      toast.error(failureMessage(failure, failed));
    }
    this.saving = false;
    this.notifyListener();
    return done;
  }

  /** Keeps what is shown when it fails. */
  private async readQuietly(): Promise<void> {
    const sequence = this.nextRead();
    try {
      this.take(sequence, await this.service.list());
    } catch (failure) {
      logFailure('标签读取失败', failure);
    }
  }

  private nextRead(): number {
    this.readSequence += 1;
    return this.readSequence;
  }

  private take(sequence: number, labels: UserLabel[]): void {
    if (sequence !== this.readSequence) return;
    this.labels = labels;
    this.readIDs = labelsOfUser(labels, this.uid).map(({ id }) => id);
    this.selectedIDs = this.readIDs;
    this.notifyListener();
  }
}
