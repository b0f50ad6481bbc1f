import { expect, test } from 'vitest';
import { packageBaseName } from './exportOpenProject';

test.each([
  ['第一集：雨夜', '第一集：雨夜'],
  ['a/b\\c:d*?"<>|\n', 'a_b_c_d_______'],
  ['  ', 'project'],
])('a project named %j is exported as %j', (name, base) => {
  expect(packageBaseName(name)).toBe(base);
});
