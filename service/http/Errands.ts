import { randomBytes, timingSafeEqual } from 'node:crypto';
import type { Family } from '../Family.ts';
import type { Service } from '../Service.ts';
import { Fields } from './fields.ts';
import { Refusal } from './Refusal.ts';
import type { Routes } from './server.ts';

/** Something that waits for somebody outside, such as an order to be paid. */
export interface Errand {
  id: string;
  text: string;
  /** What can be done, by the name on its button. */
  actions: Record<string, () => void>;
}

/** A small page of the service on which a developer does what others would do in real life. */
export interface ErrandList {
  title: string;
  open(service: Service): Errand[];
}

/** The pages have no login: whoever holds the key from the console may act. */
export class Errands {
  readonly key = randomBytes(16).toString('hex');

  constructor(
    private readonly service: Service,
    private readonly families: Family[],
  ) {}

  /** Title and path of each page. */
  get pages(): { title: string; path: string }[] {
    return this.families.flatMap(({ name, errands }) =>
      errands ? [{ title: errands.title, path: `/api/web/errands.html?of=${name}&key=${this.key}` }] : [],
    );
  }

  open(family: string): Errand[] {
    return this.listOf(family).open(this.service);
  }

  act(family: string, id: string, action: string): void {
    const act = this.open(family).find((errand) => errand.id === id)?.actions[action];
    if (!act) throw new Refusal('已处理，请刷新页面');
    act();
  }

  readonly routes: Routes = (api) => {
    const open = { config: { open: true } };
    type Of = { Params: { family: string } };
    api.get<Of>('/errands/:family', open, async ({ params, query }) => {
      this.check(query);
      const items = this.open(params.family).map((one) => ({ ...one, actions: Object.keys(one.actions) }));
      return { title: this.listOf(params.family).title, items };
    });
    api.post<Of>('/errands/:family', open, async ({ params, body }) => {
      this.check(body);
      const fields = new Fields(body);
      this.act(params.family, fields.text('id'), fields.text('action'));
      return {};
    });
  };

  private listOf(family: string): ErrandList {
    const list = this.families.find(({ name }) => name === family)?.errands;
    if (!list) throw new Refusal('请求地址不存在', 404);
    return list;
  }

  private check(source: unknown): void {
    const key = Buffer.from(new Fields(source).text('key', ''));
    const own = Buffer.from(this.key);
    if (key.length !== own.length || !timingSafeEqual(key, own)) {
      throw new Refusal('地址已失效，请使用服务最近一次启动时给出的地址', 403);
    }
  }
}
