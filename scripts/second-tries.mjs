/** Begins the line for a test that failed, and passed when it was run again. */
export const secondTryMark = 'Passed only on its second try: ';

/** A reporter for Vitest, which itself counts such a test among the passed ones. */
export default class SecondTries {
  /** @param {readonly import('vitest/node').TestModule[]} files */
  onTestRunEnd(files) {
    for (const file of files) {
      for (const test of file.children.allTests('passed')) {
        if (test.diagnostic()?.flaky)
          console.log(`${secondTryMark}${file.relativeModuleId} > ${test.fullName}`);
      }
    }
  }
}
