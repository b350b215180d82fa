import { defineConfig } from 'vitest/config';
import type { TestCase } from 'vitest/node';

/** A second try must not hide what went wrong in the first. */
const namesSecondTries = {
  onTestCaseResult(test: TestCase) {
    if (!test.diagnostic()?.flaky) return;
    const { errors = [] } = test.result();
    console.log(`Passed at the second try only: ${test.module.relativeModuleId} > ${test.fullName}`);
    for (const { message } of errors) console.log(message);
  },
};

export default defineConfig({
  test: {
    include: ['{src,service,desktop,download,tools}/**/*.test.{ts,tsx}'],
    environment: 'node',
    setupFiles: ['tests/unitSetup.ts'],
    // Some start a whole service, on machines that may be busy.
    testTimeout: 120_000,
    hookTimeout: 120_000,
    expect: { poll: { timeout: 15_000 } },
    // As in the browser: one slow moment of a busy machine doesn't fail everything.
    retry: process.env.CI ? 1 : 0,
    reporters: ['default', namesSecondTries],
  },
});
