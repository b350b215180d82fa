/*
 * Checks which service addresses an installed program accepts and which sources the page's policy
 * then names.
 */
import { expect, test } from 'vitest';
import { contentPolicy, serviceOf, serviceProblem } from './contentPolicy.ts';

test.each([
  ['https://im.example.com/api/v1/', undefined],
  ['http://im.example.com/api/v1/', /https/],
  ['https://im.example.com/api/v1', /end in/],
  ['', /needs the address/],
])('a program for the service at %j', (serviceURL, problem) => {
  // The address goes through a settings text, so reading it is tested along with judging it.
  const found = serviceProblem(serviceOf(`window.corvaleSettings = { serviceURL: '${serviceURL}' };`));
  if (problem) expect(found).toMatch(problem);
  else expect(found).toBeUndefined();
});

test('the page reaches its service, also one on this machine, and runs no scripts but its own', () => {
  const policy = contentPolicy('http://127.0.0.1:3000/api/v1/');
  // The semicolon shows that the rule ends after the service's two addresses.
  expect(policy).toContain('http://127.0.0.1:3000 ws://127.0.0.1:3000;');
  expect(policy).toContain("script-src 'self' 'unsafe-eval';");
  expect(contentPolicy('')).toContain("connect-src 'self' https: wss: data: blob:;");
});
