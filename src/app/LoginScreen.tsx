/*
 * Puts a back button and the window's controls beside the login page and keeps no state. Success
 * and closing are separate callbacks; in Root both lead back to the project left for the login, if
 * any.
 */
import { ArrowLeft } from 'lucide-react';
import { LoginPage } from '@/account/login/LoginPage';
import { Button } from '@/kit/controls/Button';
import styles from './root.module.css';
import { WindowControls } from './titleBar/WindowControls';

interface LoginScreenProps {
  onAuthSuccess: () => void;
  onClose: () => void;
}

/** The login page in the window, with the way back to the home. */
export function LoginScreen({ onAuthSuccess, onClose }: LoginScreenProps) {
  return (
    <>
      <LoginPage onAuthSuccess={onAuthSuccess} />
      <Button variant="ghost" className={styles.back} iconLeft={<ArrowLeft />} onClick={onClose}>
        返回首页
      </Button>
      <WindowControls corner closeMode="direct" />
    </>
  );
}
