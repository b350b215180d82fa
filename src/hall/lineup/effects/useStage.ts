import { useEffect, useMemo } from 'react';
import { useModel } from '../../../base/Service/useModel';
import { ZRApp } from '../../../base/Service/ZRApp';
import type { HallEffect } from './EffectQueue';
import { type EffectRules, EffectStage } from './EffectStage';

/** The effects of one kind in a group, for as long as the view is there. */
export function useStage<Effect extends HallEffect>(
  groupNo: string,
  serverOffset: number,
  rules: EffectRules<Effect>,
): EffectStage<Effect> {
  const { activeUID } = ZRApp.loginInfo;
  const stage = useMemo(() => new EffectStage(groupNo, activeUID, rules), [groupNo, activeUID, rules]);
  // Read when it is needed: a clock that is set anew ends no effect.
  useEffect(() => {
    stage.offset = serverOffset;
  }, [stage, serverOffset]);
  useEffect(() => stage.start(), [stage]);
  useModel(stage, ({ shown, effectsOn, visible }) => ({ shown, effectsOn, visible }));
  return stage;
}
