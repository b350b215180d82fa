import { useEffect, useRef } from 'react';
import { ContactsSelect } from '../../base/Components/IndexTable/ContactsSelect';
import { toast } from '../../base/Components/Look/toast';
import type { FinishButtonContext } from '../../base/Components/ViewQueue/ZRViewQueueHeader';
import { ZRApp } from '../../base/Service/ZRApp';
import { failureMessage } from '../../base/Utils/Failure';
import { requestIds } from '../../base/Utils/requestIds';

const newGroupID = requestIds('group');

/** Picks the members of a new group. It stays open, with its choice, until the group exists. */
export function NewGroup() {
  const uids = useRef<string[]>([]);
  /** Of these people: whoever asks again because no answer came doesn't get a second group. */
  const attempt = useRef('');
  const button = useRef<FinishButtonContext>(undefined);
  const creating = useRef(false);
  const isThere = useRef(true);
  useEffect(() => {
    isThere.current = true;
    return () => {
      isThere.current = false;
    };
  }, []);

  const back = () => {
    if (!creating.current) ZRApp.routeLeft.pop();
  };
  const create = async () => {
    if (creating.current || !uids.current.length) return;
    creating.current = true;
    button.current?.loading(true);
    let created = false;
    try {
      await ZRApp.dataSource.channelDataSource.createChannel(uids.current, attempt.current);
      created = true;
    } catch (failure) {
      toast.error(failureMessage(failure, '创建群聊失败，请重试'));
    }
    creating.current = false;
    button.current?.loading(false);
    // Another menu may have taken this page away, and something else may lie there now.
    if (created && isThere.current) back();
  };

  return (
    <ContactsSelect
      showHeader
      showFinishButton
      onSelect={(items) => {
        uids.current = items.map(({ id }) => id);
        attempt.current = newGroupID();
      }}
      onFinishButtonContext={(context) => {
        button.current = context;
      }}
      onFinished={create}
      onBack={back}
    />
  );
}
