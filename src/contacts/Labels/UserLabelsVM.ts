/*
 * Holds the labels, the ticks and the state of the popover for one friend. Readings go through
 * `reading` and end in `take`, which sets the labels and starts the choice anew from them.
 * Creating and confirming go through `save`, which lets one run at a time, reports failures as a
 * toast and stays busy until the labels have been read again.
 */
import { toast } from '../../base/Components/Look/toast';
import { LatestRead } from '../../base/Service/LatestRead';
import { ProviderListener } from '../../base/Service/Provider';
import { failureMessage } from '../../base/Utils/Failure';
import { LabelService } from './LabelService';
import { labelsOfUser, type UserLabel } from './userLabels';

/** One friend's labels, and the choice of others while the popover is open. */
export class UserLabelsVM extends ProviderListener {
  labels: UserLabel[] = [];
  selectedIDs: number[] = [];
  open = false;
  /** Nothing can be closed or begun meanwhile. */
  saving = false;
  /** What was ticked before the user changed anything. */
  private readIDs: number[] = [];
  readonly reading = new LatestRead(() => this.notifyListener());

  constructor(
    readonly uid: string,
    private readonly service = new LabelService(),
  ) {
    super();
  }

  override didMount(): void {
    this.refresh();
  }

  override didUnMount(): void {
    this.reading.drop();
  }

  get names(): string[] {
    return labelsOfUser(this.labels, this.uid).map(({ name }) => name);
  }

  async show(): Promise<void> {
    this.open = true;
    await this.reading.run(this.ask, this.take, '标签加载失败，请重试');
  }

  hide(): void {
    if (this.saving) return;
    // A reply that comes after closing must not count for a later opening.
    this.reading.drop();
    this.open = false;
    this.notifyListener();
  }

  toggle(id: number): void {
    const others = this.selectedIDs.filter((selected) => selected !== id);
    // If filtering removed nothing, the label was not ticked and is added: with [1], toggling 2
    // gives [1, 2], and toggling 1 then gives [2].
    this.selectedIDs = others.length < this.selectedIDs.length ? others : [...others, id];
    this.notifyListener();
  }

  /** A new label that holds this friend at once. */
  create(name: string): Promise<boolean> {
    return this.save('创建标签失败', async () => {
      await this.service.create(name, [this.uid]);
      await this.refresh();
    });
  }

  async confirm(): Promise<void> {
    // The ticks stand for a choice only once the labels have been read.
    if (this.reading.loading || this.reading.error) return;
    const saved = await this.save('保存标签失败', async () => {
      await this.service.setUserLabels(this.uid, this.selectedIDs, this.readIDs);
      await this.refresh();
    });
    // Has to follow `save`, since `hide` refuses while `saving` is set.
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

  private refresh(): Promise<boolean> {
    return this.reading.refresh(this.ask, this.take, '标签读取失败');
  }

  private readonly ask = () => this.service.list();

  private readonly take = (labels: UserLabel[]) => {
    this.labels = labels;
    this.readIDs = labelsOfUser(labels, this.uid).map(({ id }) => id);
    // Both fields share one array here. `toggle` replaces `selectedIDs` instead of changing it in
    // place, or `readIDs` would lose the starting point that `confirm` sends.
    this.selectedIDs = this.readIDs;
  };
}
