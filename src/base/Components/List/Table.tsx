/*
 * Narrows the kit's table to columns and rows; paging and the rest keep the kit's defaults.
 */
import { Table as KitTable, type TableProps } from 'antd';

export function Table<Row extends object>({
  columns,
  dataSource,
}: Pick<TableProps<Row>, 'columns' | 'dataSource'>) {
  return <KitTable<Row> columns={columns} dataSource={dataSource} />;
}
