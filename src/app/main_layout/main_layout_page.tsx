export function MainLayoutPage() {
  return <main />;
}
