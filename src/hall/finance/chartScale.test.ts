/*
 * Pins the geometry of the chart helpers: which ticks and labels an axis gets, where zero falls,
 * how gaps split a line and what path a curve has. Expected values are written out by hand, so a
 * change in rounding or in the number of intervals shows up here.
 */
import { describe, expect, test } from 'vitest';
import { buildDecimalScale, scaleSparseSeries, smoothCurvePath, splitPresentRuns } from './chartScale';

/**
 * Positions are ratios that rarely end, such as 1/6, so they are compared at four decimals.
 */
const rounded = (numbers: number[]) => numbers.map((number) => Number(number.toFixed(4)));

describe('the axis under amounts', () => {
  // Rows hold values, labels and positions. 0.03 gets three intervals because steps stop at
  // hundredths; five decimals or thirteen whole digits switch the inner labels to percentages.
  test.each<[string[], string[], number[]]>([
    [
      ['0', '100'],
      ['0', '16.67', '33.33', '50.00', '66.67', '83.33', '100'],
      [0, 0.1667, 0.3333, 0.5, 0.6667, 0.8333, 1],
    ],
    [
      ['12.5', '-3', '0'],
      ['-3.0', '-0.42', '2.17', '4.75', '7.33', '9.92', '12.5'],
      [0, 0.1665, 0.3335, 0.5, 0.6665, 0.8335, 1],
    ],
    [['0.03'], ['0.00', '0.01', '0.02', '0.03'], [0, 0.3333, 0.6667, 1]],
    [['0.04'], ['0.00', '0.01', '0.02', '0.03', '0.04'], [0, 0.25, 0.5, 0.75, 1]],
    [['1.23456'], ['0.00000', '25%', '50%', '75%', '1.23456'], [0, 0.25, 0.5, 0.75, 1]],
    [['1234567890123'], ['0', '25%', '50%', '75%', '1234567890123'], [0, 0.25, 0.5, 0.75, 1]],
    [['0.00', '0'], ['0'], [0]],
    [[], ['0'], [0]],
  ])('%j', (values, labels, positions) => {
    const { axisTicks } = buildDecimalScale(values);
    expect(axisTicks.map((tick) => tick.label)).toEqual(labels);
    expect(rounded(axisTicks.map((tick) => tick.position))).toEqual(positions);
  });

  test('zero is always on it', () => {
    expect(buildDecimalScale(['-40', '-10'])).toMatchObject({ min: '-40', max: '0', zeroPosition: 1 });
    const mixed = buildDecimalScale(['12.5', '-3', '0']);
    expect(rounded([mixed.zeroPosition, ...mixed.positions])).toEqual([0.1935, 1, 0, 0.1935]);
  });
});

// Present values keep their original indexes, and 5 sits halfway between the implied zero and 10.
test('a gap in a series breaks its line', () => {
  expect(scaleSparseSeries([undefined, '5', undefined, '10'])).toMatchObject({
    positions: [undefined, 0.5, undefined, 1],
    available: true,
  });
  expect(scaleSparseSeries([undefined]).available).toBe(false);
  expect(splitPresentRuns([1, undefined, undefined, 2, 3])).toEqual([[1], [2, 3]]);
});

test('a curve leaves and enters its points horizontally', () => {
  const points = [
    { x: 0, y: 10 },
    { x: 30, y: 40 },
  ];
  expect(smoothCurvePath(points)).toBe('M0 10 C10 10 20 40 30 40');
});
