import type { KeyboardEvent } from 'react';
import { isComposing } from '../../Utils/isComposing';
import type { GlobalSearchVM } from './GlobalSearchVM';

/**
 * Arrows lead from the field through the results and back. Enter in the field opens the first one, unless what is
 * shown answers an earlier keyword.
 */
export function moveToResult(event: KeyboardEvent<HTMLElement>, { searchResult }: GlobalSearchVM): void {
  const { key, currentTarget, target } = event;
  const isField = target instanceof HTMLInputElement;
  const results = [...currentTarget.querySelectorAll<HTMLElement>('.zr-globalsearch-item')];
  const at = results.indexOf(target as HTMLElement);
  if (isComposing(event) || (at < 0 && !isField)) return;
  if (key === 'Enter' && isField) searchResult && results[0]?.click();
  else if (key === 'ArrowDown') results[at + 1]?.focus();
  else if (key === 'ArrowUp' && at === 0) currentTarget.querySelector('input')?.focus();
  else if (key === 'ArrowUp' && at > 0) results[at - 1]?.focus();
  else return;
  event.preventDefault();
}
