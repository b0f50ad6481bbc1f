import { useEffect, useState } from 'react';

export const digitsOf = (text: string, most: number) => text.replace(/\D/g, '').slice(0, most);

/** Numbers here begin with 1: an 86 before that is the country, as in a pasted "+86 138 0013 8000". */
export const phoneOf = (text: string) => digitsOf(text.replace(/^\D*(00)?86/, ''), 11);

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
