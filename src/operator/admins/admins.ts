export function startAdmins(): void {}
