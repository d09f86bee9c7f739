// For browsers that can't even read the application: no newer JavaScript here.
(function () {
  var chromium = /Chrom(?:e|ium)\/(\d+)/.exec(navigator.userAgent);
  if (document.body.checkVisibility && !(chromium && Number(chromium[1]) < 108)) return;
  var inSpanish = /^es/i.test(navigator.language || "");
  document.body.style.cssText = "margin: 15% 10%; color: #fff; font: 24px/1.5 sans-serif; text-align: center";
  document.body.textContent = inSpanish
    ? "Este navegador es demasiado antiguo para Lumora. Actualízalo o abre Lumora en otro dispositivo."
    : "This browser is too old for Lumora. Update it, or open Lumora on another device.";
})();
