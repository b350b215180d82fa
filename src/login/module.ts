/*
 * Registers the login page under its route when `init` runs; the page element is created only when
 * the route asks for it.
 */
import { createElement } from 'react';
import type { FeatureModule } from '../base/Service/Module';
import { ZRApp } from '../base/Service/ZRApp';
import { LoginPage } from './LoginPage';

export class LoginModule implements FeatureModule {
  id(): string {
    return 'LoginModule';
  }

  init(): void {
    console.log('【LoginModule】初始化');
    ZRApp.route.register('/login', () => createElement(LoginPage));
  }
}
