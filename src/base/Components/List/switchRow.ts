import { Row } from '../../Service/Section';
import { ListItemSwitch, type ListItemSwitchProps } from './ListItemSwitch';

/**
 * A switch whose value the service keeps. It is busy while `save` runs; then `refresh` draws what has come
 * of it, which after a failure is the old value.
 */
export function switchRow(
  title: string,
  checked: boolean,
  save: (on: boolean) => Promise<unknown>,
  refresh: () => void,
): Row<ListItemSwitchProps> {
  const onCheck = async (on: boolean, row: ListItemSwitch) => {
    row.loading = true;
    try {
      await save(on);
    } finally {
      row.loading = false;
      refresh();
    }
  };
  return new Row({ cell: ListItemSwitch, properties: { title, checked, onCheck } });
}
