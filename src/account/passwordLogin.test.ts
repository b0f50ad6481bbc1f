/*
 * Fixes, word for word, the Chinese texts that a user reads after a failed login. The table covers
 * each branch of describeLoginRefusal, with capitals in the ban message to show that case doesn't
 * matter there.
 */
import { expect, test } from 'vitest';
import { describeLoginError, describeLoginRefusal } from './passwordLogin';

test.each([
  ['用户不存在', '❌ 用户名不存在\n\n请检查用户名是否正确，或前往Tavrel注册新账号'],
  ['密码错误', '❌ 密码错误\n\n请检查密码是否正确'],
  [
    'User has been BANNED',
    '❌ 用户名或密码错误\n\n请检查用户名和密码是否正确。如确认无误，可能账号已被封禁，请联系Tavrel客服。',
  ],
  ['系统维护中', '❌ 登录失败\n\n系统维护中'],
  [undefined, '❌ 登录失败\n\n未知错误，请稍后重试'],
])('what the user reads when the site answers %s', (message, text) => {
  expect(describeLoginRefusal(message)).toBe(text);
});

test('a page without a network says so', () => {
  expect(describeLoginError(new TypeError('Failed to fetch'))).toBe(
    '❌ 网络连接失败\n\n请检查网络连接，确保可以访问Tavrel账号系统',
  );
});
