/*
 * Provides the inputs of the login cards. TextField is the base: it filters characters, copes with
 * input methods and reports plain strings, and the phone, code and password fields wrap it with
 * their own defaults and buttons. The wrappers spread the caller's props after their defaults, so
 * a caller can override them. Values belong to the owner, apart from text still being composed.
 */
import { type ComponentProps, type ReactNode, useEffect, useId, useRef, useState } from 'react';
import { Icon } from '../base/Components/Look/Icon';
import { isMainlandMobile, isRegisterPasswordValid, normalizePhone, PASSWORD_RULES } from './accountRules';
import { LoginEyeIcon } from './LoginEyeIcon';

/**
 * The native value and onChange are left out so that owners deal in filtered strings, not events.
 */
interface TextFieldProps extends Omit<ComponentProps<'input'>, 'value' | 'onChange'> {
  label: string;
  value: string;
  onText(text: string): void;
  /** Characters that don't belong here. */
  drop?: RegExp;
  before?: ReactNode;
  after?: ReactNode;
}

export function TextField({ label, value, onText, drop, before, after, ...input }: TextFieldProps) {
  // Taking characters away while an input method still composes them would confuse it.
  const [composing, setComposing] = useState<string>();
  // The pattern needs the g flag, or only the first match goes: with /\D/g, 138-0013 becomes
  // 1380013.
  const commit = (text: string) => onText(drop ? text.replace(drop, '') : text);
  return (
    <div className={input['aria-invalid'] ? 'zr-login-field is-invalid' : 'zr-login-field'}>
      {before}
      <input
        {...input}
        aria-label={label}
        value={composing ?? value}
        onChange={({ target, nativeEvent }) => {
          // Held back locally until the composition ends, so the owner never sees half-composed
          // text.
          if ((nativeEvent as InputEvent).isComposing) setComposing(target.value);
          else commit(target.value);
        }}
        onCompositionEnd={({ currentTarget }) => {
          // Undefined puts the owner's value back on show, and the finished text then passes the
          // filter once.
          setComposing(undefined);
          commit(currentTarget.value);
        }}
      />
      {after}
    </div>
  );
}

/** A number of the one country that is served. */
export function PhoneField(props: TextFieldProps) {
  const zone = (
    <span className="zr-login-zone" aria-hidden="true">
      +86
      <Icon name="down" size={14} />
    </span>
  );
  return (
    <TextField
      type="tel"
      autoComplete="tel-national"
      placeholder="请输入手机号"
      drop={/\D/g}
      before={zone}
      {...props}
    />
  );
}

interface CodeFieldProps extends TextFieldProps {
  phone: string;
  sending: boolean;
  countdown: number;
  onRequest(): void;
}

/** The code from an SMS, and the button that has one sent. */
export function CodeField({ phone, sending, countdown, onRequest, ...field }: CodeFieldProps) {
  // Changes the look only. The button stays clickable with an incomplete phone, so that the press
  // can be answered with a message.
  const isIdle = countdown === 0 && !isMainlandMobile(normalizePhone(phone));
  const isSent = countdown > 0;
  const text = isSent ? `${countdown}s` : '获取验证码';
  const input = useRef<HTMLInputElement>(null);
  // The button can't be pressed again for a while, and the code is what comes next.
  useEffect(() => {
    // Moves the focus only if nothing holds it, so someone typing in another field isn't
    // interrupted. The effect follows isSent and not the countdown, so it doesn't run again each
    // second.
    if (isSent && document.activeElement === document.body) input.current?.focus();
  }, [isSent]);
  const button = (
    <button
      type="button"
      className={isIdle ? 'zr-login-code is-idle' : 'zr-login-code'}
      disabled={sending || isSent}
      onClick={onRequest}
    >
      {sending ? '发送中...' : text}
    </button>
  );
  // The ref travels to the input among TextField's remaining props, which needs a React that
  // passes ref as an ordinary prop.
  return (
    <TextField
      ref={input}
      inputMode="numeric"
      autoComplete="one-time-code"
      placeholder="请输入验证码"
      drop={/\D/g}
      after={button}
      {...field}
    />
  );
}

interface PasswordFieldProps extends TextFieldProps {
  visible: boolean;
  /** What the eye button shows and hides. */
  secret: string;
  onToggle(): void;
}

export function PasswordField({ visible, secret, onToggle, ...field }: PasswordFieldProps) {
  const eye = (
    <button
      type="button"
      className="zr-login-eye"
      aria-label={`${visible ? '隐藏' : '显示'}${secret}`}
      onClick={onToggle}
    >
      <LoginEyeIcon open={visible} />
    </button>
  );
  return <TextField type={visible ? 'text' : 'password'} spellCheck={false} after={eye} {...field} />;
}

/** A password that is being chosen: says what it lacks. */
export function NewPasswordField(props: PasswordFieldProps) {
  const rules = useId();
  // An empty field isn't marked: the rules appear once something is typed that breaks them.
  const isInvalid = !!props.value && !isRegisterPasswordValid(props.value);
  return (
    <div>
      <PasswordField
        autoComplete="new-password"
        aria-invalid={isInvalid}
        aria-describedby={isInvalid ? rules : undefined}
        {...props}
      />
      {isInvalid && (
        <ul className="zr-login-rules" id={rules}>
          {PASSWORD_RULES.map((rule) => (
            <li key={rule}>{rule}</li>
          ))}
        </ul>
      )}
    </div>
  );
}
