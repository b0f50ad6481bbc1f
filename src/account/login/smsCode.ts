import { useEffect, useState } from 'react';

export const digitsOf = (text: string, most: number) => text.replace(/\D/g, '').slice(0, most);

/** A number that is too long brings its country, as a pasted "+86 138 0013 8000" does. */
export function phoneOf(text: string): string {
  const digits = text.replace(/\D/g, '');
  return digitsOf(digits.length > 11 ? digits.replace(/^(00)?86/, '') : digits, 11);
}

/** The seconds until another code may be sent. */
export function useResendCountdown() {
  const [seconds, setSeconds] = useState(0);
  useEffect(() => {
    if (seconds <= 0) return;
    const timer = setTimeout(() => setSeconds(seconds - 1), 1000);
    return () => clearTimeout(timer);
  }, [seconds]);
  return { seconds, start: () => setSeconds(60), stop: () => setSeconds(0) };
}
