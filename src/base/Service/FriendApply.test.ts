// @vitest-environment happy-dom
import { expect, it } from 'vitest';
import { FriendApply, FriendApplyCache } from './FriendApply';

it.each(['{"half', 'null', '[null]', '{"a":1}', '-1'])(
  'a request finds its place where %s was stored',
  (garbage) => {
    const cache = new FriendApplyCache('me');
    localStorage.setItem(cache.key, garbage);
    cache.put(Object.assign(new FriendApply(), { uid: 'ann', to_name: 'Ann' }), true);
    // A second cache reads storage afresh. The array match also fixes the length at one, so
    // nothing of the garbage may survive beside the request.
    expect(new FriendApplyCache('me').list()).toMatchObject([{ uid: 'ann', to_name: 'Ann' }]);
  },
);
