/*
 * Sets out in words why a settlement line pays its amount. `explainLine` does all the deciding and
 * this only lays out its parts, leaving out the ones a line doesn't have, such as the board or the
 * staircase.
 */
import type { SettlementLine } from '../../core/records/finance';
import { type ConditionText, conditionResult, explainLine } from './explanation';
import './settlementLineExplanation.css';

/**
 * Serves both the participation conditions of a board and the line's own. The flag picks the look,
 * while the wording of the result comes from `conditionResult`.
 */
const Conditions = ({ conditions }: { conditions: ConditionText[] }) =>
  conditions.map((condition, index) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: conditions have no names and never move
    <p key={index}>
      {condition.text} ·{' '}
      <span className={condition.matched ? 'is-met' : 'is-unmet'}>{conditionResult(condition)}</span>
    </p>
  ));

/** Why a line pays what it pays. */
export function SettlementLineExplanation({ line }: { line: SettlementLine }) {
  // Notes are keyed by their own text below, so two equal notes in one line would clash.
  const { reason, method, notes, board, staircase, conditions } = explainLine(line);
  return (
    <div className="zr-settlement-explanation">
      <div>
        <p>
          <strong>{reason}</strong> <span>{method}</span>
        </p>
        {notes.map((note) => (
          <p key={note}>{note}</p>
        ))}
      </div>
      <div>
        {board && (
          <div className="zr-settlement-board">
            <p>
              <strong>{board.title}</strong>
            </p>
            <p>{board.standing}</p>
            <p>{board.eligibility}</p>
            <Conditions conditions={board.participation} />
            <p>{board.award}</p>
            {board.exclusion && <p>{board.exclusion}</p>}
          </div>
        )}
        {staircase && <p>{staircase}</p>}
        <Conditions conditions={conditions} />
      </div>
    </div>
  );
}
