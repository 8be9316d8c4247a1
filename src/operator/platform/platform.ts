export function startPlatform(): void {}
