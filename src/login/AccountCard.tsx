/*
 * Lays out the shared frame for cards that stand in for the main login card: a pane with the way
 * back and a heading, and a form holding the caller's fields. It keeps no form state; values, the
 * permission to submit and both callbacks come from the owner.
 */
import { Button } from 'antd';
import type { ReactNode } from 'react';
import { Icon } from '../base/Components/Look/Icon';
import { Island } from '../base/Components/Look/Island';
import { useFirstEmptyField } from './useFirstEmptyField';

interface AccountCardProps {
  label: string;
  heading: string;
  submitText: string;
  /**
   * False disables the submit button, which also stops Enter in a field from submitting the form.
   */
  canSubmit: boolean;
  /** The fields. */
  children: ReactNode;
  /** Below the button. */
  foot?: ReactNode;
  onBack(): void;
  onSubmit(): void;
}

/** A card that takes the place of the main one, in the same frame. */
export function AccountCard(props: AccountCardProps) {
  const { label, heading, submitText, canSubmit, children, foot, onBack, onSubmit } = props;
  return (
    <section className="zr-login-card" aria-label={label}>
      <div className="zr-login-pane">
        <button type="button" className="zr-login-back" onClick={onBack}>
          <Icon name="left" size={16} />
          返回登录
        </button>
        <h2 className="zr-login-heading">{heading}</h2>
        <Island form="rail" />
      </div>
      <form
        ref={useFirstEmptyField()}
        className="zr-login-form is-account"
        noValidate
        onSubmit={(event) => {
          // Without this the browser would submit the form itself and reload the page, losing what
          // was typed.
          event.preventDefault();
          onSubmit();
        }}
      >
        {children}
        <Button className="zr-login-submit" type="primary" htmlType="submit" block disabled={!canSubmit}>
          {submitText}
        </Button>
        {foot}
      </form>
    </section>
  );
}
