/*
 * Holds its children back until the group's members are read, and offers a retry if reading
 * failed.
 */
import type { ReactNode } from 'react';
import { Failed, Loading } from '../../../base/Components/Look/States';
import { useModel } from '../../../base/Service/useModel';
import type { LineupProps } from './LineupPanel';

/** The members of the group, once they are there. */
export function WhenMembersLoaded({ vm, children }: LineupProps & { children: ReactNode }) {
  const { loading, error } = useModel(vm, ({ members: { reading } }) => ({
    loading: reading.loading,
    error: reading.error,
  }));
  // Loading goes first: an error still present during a retry stays hidden.
  if (loading) return <Loading text="正在加载群成员…" />;
  return error ? <Failed message={error} onRetry={() => vm.members.load()} /> : children;
}
