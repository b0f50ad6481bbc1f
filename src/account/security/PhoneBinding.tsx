/*
 * Binds a phone number to the logged-in account, or shows the masked number if there is one.
 * SmsCodeForm runs the exchange of codes and reports refusals through setFailure. A refusal that
 * says the number belongs to another account also offers the way to inspect that account.
 */
import { useState } from 'react';
import { Button } from '@/kit/controls/Button';
import { Banner } from '@/kit/status/Banner';
import { platformHost } from '@/platform/platformHost';
import { useAuthState } from '../authState';
import type { AccountUser } from '../records';
import { userService } from '../userService';
import { maskPhone } from './masking';
import { SmsCodeForm } from './SmsCodeForm';
import styles from './security.module.css';

/**
 * Up to six characters may stand between 已 and the verb: in "已被其他账号绑定" there are five, so it
 * matches.
 */
const isConflict = (message: string) =>
  /已.{0,6}(绑定|占用|注册)|already (bound|taken|in use)/i.test(message);

export function PhoneBinding({ user, onInspectOther }: { user: AccountUser; onInspectOther(): void }) {
  const [failure, setFailure] = useState('');
  // Comes after useState, because hooks must run in the same order on each render.
  if (user.phone) return <Banner variant="ok">已绑定手机号 {maskPhone(user.phone)}</Banner>;

  async function bind(phone: string, code: string) {
    const cookies = userService.getStoredCookies() ?? '';
    const answer = await platformHost.auth.smsBind(phone, code, cookies, String(user.apiId));
    // Another user may have logged in during the request; the number must not land on that
    // account.
    if (answer.success && userService.getCurrentUser()?.apiId === user.apiId) {
      // The stored user and the state on screen are separate copies, so both get the number.
      userService.updateUser({ ...user, phone });
      useAuthState.getState().setCurrentUser({ ...user, phone });
    }
    return answer;
  }
  const inspect = (
    <Button variant="secondary" size="sm" onClick={onInspectOther}>
      查看那个账号
    </Button>
  );
  return (
    <>
      <p className={styles.hint}>绑定手机号后，可以用短信登录和找回账号。</p>
      <SmsCodeForm
        submitLabel="绑定"
        submitFailure="手机号绑定失败"
        send={platformHost.auth.smsSend}
        submit={bind}
        onFailure={setFailure}
      />
      {isConflict(failure) ? (
        <Banner variant="warn" action={inspect}>
          {failure}。注销那个账号后，这个号码就可以绑定到这里。
        </Banner>
      ) : (
        failure && <Banner variant="err">{failure}</Banner>
      )}
    </>
  );
}
