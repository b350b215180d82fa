/** What a feature adds to the application: its `init` registers everything that it contributes. */
export interface FeatureModule {
  id(): string;
  init(): void;
}

export class ModuleManager {
  static readonly shared = new ModuleManager();

  readonly moduleMap = new Map<string, FeatureModule>();

  /** Stores the module and starts it at once. */
  register(module: FeatureModule): void {
    this.moduleMap.set(module.id(), module);
    module.init();
  }

  get(id: string): FeatureModule | undefined {
    return this.moduleMap.get(id);
  }
}
