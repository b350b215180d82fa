/*
 * Lays out the login page: scene and brand lockup stay put while one card at a time is swapped in.
 * The outer Provider makes the LoginVM and hands it to the inner one, whose LoginForms wraps it
 * and holds the state that Cards reads. A card changes that state through the forms it is given.
 */
import './loginPage.css';
import { ConfirmDialog } from '../base/Components/Look/ConfirmDialog';
import { Provider } from '../base/Service/Provider';
import { ForgetCard } from './ForgetCard';
import { LoginBrandLockup } from './LoginBrandLockup';
import { LoginCard } from './LoginCard';
import { LoginForms } from './LoginForms';
import { LoginScene } from './LoginScene';
import { LoginVM } from './LoginVM';
import { RegisterCard } from './RegisterCard';

function Cards({ forms }: { forms: LoginForms }) {
  const { registerOpen, forgetOpen, unregisteredNoticeOpen } = forms.state;
  // Register wins when both flags are set, the same order in which LoginForms.isCurrentCodeForm
  // decides which form a reply belongs to.
  if (registerOpen) return <RegisterCard forms={forms} />;
  if (forgetOpen) return <ForgetCard forms={forms} />;
  return (
    <>
      <LoginCard forms={forms} />
      <ConfirmDialog
        open={unregisteredNoticeOpen}
        title="未注册账号"
        okText="注册"
        onOk={() => forms.register.openRegister()}
        onCancel={() => forms.change({ unregisteredNoticeOpen: false })}
      >
        该手机号还未注册账号，
        <br />
        点击前往注册
      </ConfirmDialog>
    </>
  );
}

/** Whatever card is shown, the login by QR code goes on behind it. */
export function LoginPage() {
  return (
    <main className="zr-login">
      <LoginScene />
      <LoginBrandLockup />
      <Provider
        create={() => new LoginVM()}
        render={(vm) => (
          <Provider create={() => new LoginForms(vm)} render={(forms) => <Cards forms={forms} />} />
        )}
      />
    </main>
  );
}
