import { Checkbox } from '@/kit/controls/Checkbox';
import type { AgreementType } from '../agreements/legalService';
import styles from './login.module.css';

export const agreementPrompt = '请先勾选同意《用户协议》和《隐私政策》';

/** The consent that the site asks for before a login; every tab shows the same one. */
export interface Consent {
  userEnabled: boolean;
  privacyEnabled: boolean;
  agreed: boolean;
  setAgreed(agreed: boolean): void;
  open(type: AgreementType): void;
}

/** Whether a login has to wait for the user's consent. */
export const lacksConsent = ({ userEnabled, privacyEnabled, agreed }: Consent): boolean =>
  (userEnabled || privacyEnabled) && !agreed;

export function AgreementRow({ consent }: { consent: Consent }) {
  const { userEnabled, privacyEnabled, agreed, setAgreed, open } = consent;
  if (!userEnabled && !privacyEnabled) return null;
  return (
    <div className={styles.agreement}>
      <Checkbox checked={agreed} onChange={setAgreed} label="我已阅读并同意" />
      {userEnabled && (
        <button type="button" onClick={() => open('user')}>
          《用户协议》
        </button>
      )}
      {userEnabled && privacyEnabled && '和'}
      {privacyEnabled && (
        <button type="button" onClick={() => open('privacy')}>
          《隐私政策》
        </button>
      )}
    </div>
  );
}
