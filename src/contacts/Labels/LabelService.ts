/*
 * Reads, creates, changes and deletes the user's labels through the API client. `setUserLabels`
 * builds on the others: it reads the list afresh, lets `planUserLabels` work out what differs, and
 * sends one update or removal for each change. Updates and removals pass through
 * `explainConflict`, which gives a 409 failure a message of its own.
 */
import type { APIClient } from '../../base/Service/APIClient';
import { ZRApp } from '../../base/Service/ZRApp';
import type { RequestFailure } from '../../base/Utils/Failure';
import type { Requests } from '../../im/requests';
import { normalizeUserLabelName, normalizeUserLabels, planUserLabels, type UserLabel } from './userLabels';

export const USER_LABEL_CONFLICT_MESSAGE = '标签已在其他设备更新，请刷新后重试';

type Client = Pick<APIClient, 'get' | 'post' | 'put' | 'delete'>;

/** The user's labels on the service. All operations reject with a `RequestFailure`. */
export class LabelService {
  constructor(private readonly client: Client = ZRApp.apiClient) {}

  async list(): Promise<UserLabel[]> {
    return normalizeUserLabels(await this.client.get('label'));
  }

  async create(name: string, uids: string[]): Promise<void> {
    await this.client.post('label', {
      name: normalizeUserLabelName(name),
      member_uids: uids,
      group_ids: [],
    } satisfies Requests['label']);
  }

  /**
   * `uids` is the complete new member list, not a difference. Name and version go back as they
   * were read, so the label has to come from a recent `list`.
   */
  async updateMembers({ id, name, groupIDs, groupCount, version }: UserLabel, uids: string[]): Promise<void> {
    await explainConflict(
      this.client.put(`label/${id}`, {
        name,
        member_uids: uids,
        // An absent field leaves the groups alone, which matters when not all of them are known here.
        group_ids: groupCount > groupIDs.length ? undefined : groupIDs,
        version,
      } satisfies Requests['label/:id']),
    );
  }

  async remove(id: number): Promise<void> {
    await explainConflict(this.client.delete(`label/${id}`));
  }

  /** Puts the user into these labels and out of all others; see `planUserLabels` for `before`. */
  async setUserLabels(uid: string, labelIDs: number[], before?: number[]): Promise<void> {
    const user = uid.trim();
    if (!user) return;
    const changes = planUserLabels(await this.list(), user, labelIDs, before);
    // The requests run side by side, and waiting for them all means that none is still under way
    // when the first failure is thrown. Changes that succeeded stay in force.
    const outcomes = await Promise.allSettled(
      changes.map(({ label, uids }) => (uids ? this.updateMembers(label, uids) : this.remove(label.id))),
    );
    const failed = outcomes.find((outcome) => outcome.status === 'rejected');
    if (failed) throw failed.reason;
  }
}

async function explainConflict(request: Promise<unknown>): Promise<void> {
  try {
    await request;
  } catch (failure) {
    const { status } = failure as RequestFailure;
    // The copy keeps the other fields of the failure and leaves the caught object untouched.
    throw status === 409 ? { ...(failure as RequestFailure), msg: USER_LABEL_CONFLICT_MESSAGE } : failure;
  }
}
