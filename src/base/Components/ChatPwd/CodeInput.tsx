import { Input } from 'antd';
import { codeDigits } from './chatPwdRules';

export interface CodeInputProps {
  value: string;
  placeholder: string;
  autoFocus?: boolean;
  onChange: (code: string) => void;
}

/** Takes the six digits of a chat password. */
export function CodeInput({ onChange, ...props }: CodeInputProps) {
  return (
    <Input
      {...props}
      type="password"
      inputMode="numeric"
      // Else browsers fill in the login password.
      autoComplete="new-password"
      onChange={(event) => onChange(codeDigits(event.target.value))}
    />
  );
}
