/*
 * Holds down the order and replacement rules of three registries: handlers, modules and sections.
 * Each test builds its own manager, so nothing carries over. Handlers and sections come back by
 * ascending sort, those without one ahead of 10, and by registration where sorts are equal. A
 * handler registered again replaces the earlier one within its category. Sections also pass
 * through decorators, which get the context of the query and may replace the section or drop it.
 */
import { describe, expect, test, vi } from 'vitest';
import { EndpointManager } from './Endpoint';
import { type FeatureModule, ModuleManager } from './Module';
import type { RouteContext } from './Route';
import { Row, Section, SectionManager } from './Section';

const context = {} as RouteContext;

describe('endpoints', () => {
  test('a category answers by sort, then by registration, without empty results', () => {
    const endpoints = new EndpointManager();
    const add = (id: string, result: unknown, sort?: number) =>
      endpoints.setMethod(id, () => result, { category: 'c', sort });
    add('late', 'late', 20);
    add('first', 'first');
    add('early', 'early', 10);
    add('second', 'second');
    add('list', []);
    // Five different ids, so none replaces another. The empty list above is truthy and stays in
    // the results.
    for (const empty of [null, undefined, false, 0, '']) add(`empty ${empty}`, empty);
    expect(endpoints.invokes('c')).toEqual(['first', 'second', [], 'early', 'late']);

    // The same id and category: the old handler goes, and the new one queues behind `list` instead
    // of keeping the first place.
    add('first', 'first again');
    expect(endpoints.invokes('c')).toEqual(['second', [], 'first again', 'early', 'late']);

    endpoints.removeMethod('second');
    expect(endpoints.invokes('c')).not.toContain('second');
    expect(endpoints.invoke('second')).toBeUndefined();
    expect(endpoints.invokes('unknown')).toEqual([]);
  });

  test('a registration under another category leaves the earlier one there', () => {
    const endpoints = new EndpointManager();
    endpoints.setMethod('id', () => 'old', { category: 'a' });
    endpoints.setMethod('id', () => 'new', { category: 'b' });
    expect([endpoints.invoke('id'), endpoints.invokes('a'), endpoints.invokes('b')]).toEqual([
      'new',
      ['old'],
      ['new'],
    ]);
  });

  test('what a handler registers counts from the next call', () => {
    const endpoints = new EndpointManager();
    const later = () => endpoints.setMethod('later', () => 'later', { category: 'c' });
    // `setMethod` has to give back nothing for `??` to reach 'now'. The second call registers
    // `later` once more, which replaces it, so it still answers once.
    endpoints.setMethod('now', () => later() ?? 'now', { category: 'c' });
    expect(endpoints.invokes('c')).toEqual(['now']);
    expect(endpoints.invokes('c')).toEqual(['now', 'later']);
  });
});

test('a module starts when it registers, also when it takes the place of another', () => {
  const modules = new ModuleManager();
  const started: string[] = [];
  const module = (name: string): FeatureModule => ({ id: () => 'id', init: () => started.push(name) });
  const second = module('second');
  modules.register(module('first'));
  modules.register(second);
  expect(started).toEqual(['first', 'second']);
  expect(modules.get('id')).toBe(second);
});

describe('sections', () => {
  const build = (title: string) => () => new Section({ title });

  test('come by sort with their ids; decorators run by sort and may drop one', () => {
    const sections = new SectionManager();
    sections.register('settings', 'b', build('b'), 10);
    sections.register('settings', 'dropped', build('dropped'));
    sections.register('settings', 'none', () => null);
    sections.register('settings', 'a', build('a'));
    const append = (text: string) => (_: RouteContext, section: Section) =>
      new Section({ title: section.title + text });
    // Registered again below under the same name, which replaces its sort as well: '?' never
    // appears, and 10 counts, not 5. The title grows from a to a1 (no sort), a12 (10) and a123
    // (20).
    sections.registerDecorator('a', 'replaced', append('?'), 5);
    sections.registerDecorator('a', 'late', append('3'), 20);
    sections.registerDecorator('a', 'early', append('1'));
    sections.registerDecorator('a', 'replaced', append('2'), 10);
    // One spy for two cases: behind a decorator that drops the section, and on a section whose
    // builder gives null.
    const after = vi.fn();
    sections.registerDecorator('dropped', 'drop', () => null);
    sections.registerDecorator('dropped', 'after', after, 1);
    sections.registerDecorator('none', 'after', after);

    const built = sections.sections('settings', context);
    // The ids must come from the manager: the decorators return new sections that were given none.
    expect(built.map(({ id, title }) => [id, title])).toEqual([
      ['a', 'a123'],
      ['b', 'b'],
    ]);
    expect(after).not.toHaveBeenCalled();
    expect(sections.section('b', context)?.id).toBe('b');
    expect(sections.section('dropped', context)).toBeUndefined();
  });

  test('the decorators of one query gather sections through its context', () => {
    const sections = new SectionManager();
    const gathered = new WeakMap<RouteContext, string[]>();
    // `main` has to come before `part`, as its decorator makes the list that `part` adds to; equal
    // sorts keep the order of registration.
    sections.register('gather', 'main', build('main'));
    sections.register('gather', 'part', build('part'));
    sections.registerDecorator('main', 'host', (query, section) => {
      gathered.set(query, []);
      return section;
    });
    sections.registerDecorator('part', 'host', (query, section) => {
      gathered.get(query)?.push(section.title!);
      return null;
    });
    expect(sections.sections('gather', context).map(({ id }) => id)).toEqual(['main']);
    expect(gathered.get(context)).toEqual(['part']);
  });

  test('rows sort by their key', () => {
    const cell = () => null;
    const rows = [20, 0, 10].map((sort) => new Row({ cell, sort }));
    expect(new Section({ rows }).sortRows()?.map(({ sort }) => sort)).toEqual([0, 10, 20]);
  });
});
