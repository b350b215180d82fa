/*
 * Draws the total, the steps back and forward and the page numbers, and hands each choice to the
 * view model's goTo. A 0 among the numbers becomes an ellipsis.
 */
import { Button } from 'antd';
import type { DataCenterVM } from './DataCenterVM';
import { pageNumbers } from './exportRules';

export function PageBar({ vm }: { vm: DataCenterVM }) {
  const { page, pages, tableRead } = vm;
  // After a change of filter there is no pagination until the answer comes, so the bar disappears;
  // while another page loads it stays, with its two step buttons disabled.
  const total = vm.pagination?.total ?? 0;
  if (total <= 0) return null;
  return (
    <footer className="zr-hall-data-center-pages">
      <span>
        共{total}条数据，当前第{page}页
      </span>
      <Button size="small" disabled={page === 1 || tableRead.loading} onClick={() => vm.goTo(page - 1)}>
        上一页
      </Button>
      {pageNumbers(page, pages).map((number, index) =>
        number ? (
          <button
            key={number}
            type="button"
            aria-label={`第${number}页`}
            aria-current={number === page ? 'page' : undefined}
            onClick={() => vm.goTo(number)}
          >
            {number}
          </button>
        ) : (
          // biome-ignore lint/suspicious/noArrayIndexKey: the gaps are all alike
          <span key={`gap${index}`}>…</span>
        ),
      )}
      <Button size="small" disabled={page >= pages || tableRead.loading} onClick={() => vm.goTo(page + 1)}>
        下一页
      </Button>
    </footer>
  );
}
