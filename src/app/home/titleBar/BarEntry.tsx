import { Button, type ButtonProps } from '@/kit/controls/Button';

/** One of the words in the home's bar. */
export const BarEntry = (button: ButtonProps) => <Button variant="ghost" size="sm" {...button} />;
