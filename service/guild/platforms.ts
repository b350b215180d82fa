/*
 * Lets a user ask for a platform that the hall profile doesn't offer yet, and turns each open
 * request into an errand with two actions. Approving adds a row to the platforms table, which
 * roomOptions in rooms.ts reads, so the platform can be chosen from then on; rejecting changes the
 * request alone. The uid stays on the stored row and is stripped by wishView before a request is
 * sent out.
 */
import type { GuildPlatformApplication, GuildPlatformRequest } from '../../src/hall/core/records/guild.ts';
import { invalid } from '../hall/access.ts';
import { iso } from '../hall/rounds.ts';
import type { Errand } from '../http/Errands.ts';
import type { Fields } from '../http/fields.ts';
import { Refusal } from '../http/Refusal.ts';
import type { Service } from '../Service.ts';
import type { Store } from '../store/Store.ts';
import { guildRows, type PlatformWish } from './rows.ts';

/** Platforms that somebody misses. */

export const wishView = ({ uid: _, ...wish }: Readonly<PlatformWish>): GuildPlatformApplication => wish;

export function wishesOf(store: Store, uid: string): PlatformWish[] {
  return [...guildRows(store).wishes.values()].filter((wish) => wish.uid === uid).reverse();
}

export function wishForPlatform(
  { store, clock }: Service,
  uid: string,
  fields: Fields<GuildPlatformRequest>,
): PlatformWish {
  const platform_name = fields.name('platform_name');
  const description = fields.text('description', '').trim();
  // Spreading counts code points, not UTF-16 units: 64 emoji of two units each pass, though length
  // would say 128.
  if (!platform_name || [...platform_name].length > 64) throw invalid('平台名称不能为空且不能超过 64 个字符');
  if ([...description].length > 500) throw invalid('补充说明不能超过 500 个字符');
  // One open request per user; once it is approved or rejected, the same user may ask again.
  if (wishesOf(store, uid).some(({ status }) => status === 'PENDING')) {
    throw new Refusal('已有待审核的平台申请', 409);
  }
  const application_id = `platform_application_${store.next()}`;
  return guildRows(store).wishes.put(application_id, {
    ...{ application_id, uid, platform_name, description },
    status: 'PENDING',
    submitted_at: iso(clock.now()),
  });
}

export function pendingWishes({ store }: Service): Errand[] {
  const { wishes, platforms } = guildRows(store);
  return [...wishes.values()]
    .filter(({ status }) => status === 'PENDING')
    .map(({ application_id: id, platform_name, uid }) => ({
      id,
      text: `添加平台：${platform_name}，${store.users.get(uid)?.name}`,
      actions: {
        通过: () => {
          const code = `platform_${store.next()}`;
          platforms.put(code, { code, display_name: platform_name, icon_url: '', room_id_label: 'ID' });
          wishes.patch(id, { status: 'APPROVED', approved_platform_code: code });
        },
        驳回: () => {
          wishes.patch(id, { status: 'REJECTED', review_reason: '平台暂未开放公会入驻' });
        },
      },
    }));
}
