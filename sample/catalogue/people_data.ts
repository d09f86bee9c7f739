/** "f" or "m", name, year of birth, place (Spanish/English where they differ), department letter, complexion 1 to 6 (else by chance). */
export const peopleData = `
f Inés Valdemar 1984 Cádiz, España/Cádiz, Spain a
m Tomás Arrizala 1979 Bilbao, España/Bilbao, Spain a
f Nadia Korvel 1990 Lyon, Francia/Lyon, France a
m Ruy Castellar 1972 Rosario, Argentina a
f Marisol Quintela 1968 Vigo, España/Vigo, Spain a
m Bastian Holmgard 1986 Aarhus, Dinamarca/Aarhus, Denmark a
f Yuna Serizawa 1994 Sapporo, Japón/Sapporo, Japan a2
m Óscar Belmar 1981 Valparaíso, Chile a
f Camila Orsúa 1992 Medellín, Colombia a4
m Declan Forbray 1976 Galway, Irlanda/Galway, Ireland a
f Leonor Abascuña 1957 Salamanca, España/Salamanca, Spain a
m Mateo Rivasol 1998 Guadalajara, México/Guadalajara, Mexico a
f Greta Lindholt 1983 Malmö, Suecia/Malmö, Sweden a
m Akin Adeyaro 1985 Londres, Reino Unido/London, United Kingdom a6
f Paloma Treviana 1988 Logroño, España/Logroño, Spain a
m Émile Courvant 1965 Nantes, Francia/Nantes, France a
f Rocío Mendalba 1995 Sevilla, España/Seville, Spain a
m Santino Lupari 1974 Palermo, Italia/Palermo, Italy a
f Wilhelmina Thorne-Hale 1980 Edimburgo, Reino Unido/Edinburgh, United Kingdom a
m Joaquín Peñarrubia 1960 Cuenca, España/Cuenca, Spain a
f Amara Okonjoru 1991 Bristol, Reino Unido/Bristol, United Kingdom a6
m Iván Cordellat 1987 Valencia, España/Valencia, Spain a
f Sofía Larrazu 1978 Montevideo, Uruguay a
m Hiro Tanemura 1982 Kioto, Japón/Kyoto, Japan a2
f Beatriz Nogueral 1971 Oporto, Portugal/Porto, Portugal a
m Lautaro Fuenzal 1993 Temuco, Chile a4
f Carlota Vinyes-Roca 1996 Girona, España/Girona, Spain a
m Patrick Ellwarden 1969 Leeds, Reino Unido/Leeds, United Kingdom a
f Ximena Torrealva 1985 Arequipa, Perú/Arequipa, Peru a4
m Gonzalo Etxarte 1990 Pamplona, España/Pamplona, Spain a
f Milena Dragović-Sol 1977 Novi Sad, Serbia a
m Andrés Calabuch 1955 Alicante, España/Alicante, Spain a
f Seo-yeon Maeng 1997 Busan, Corea del Sur/Busan, South Korea a2
m Federico Monsalvo 1983 Córdoba, Argentina a
f Ottilie Brandauer-Voss 1973 Graz, Austria a
m Kwame Boatengra 1989 Accra, Ghana a6
f Lourdes Pizarral 1962 Badajoz, España/Badajoz, Spain a
m Nil Casademunt 2001 Vic, España/Vic, Spain a
f Abril Santacruz 2004 Puebla, México/Puebla, Mexico a4
m Teodoro Vallcorba 2007 Barcelona, España/Barcelona, Spain a
f Hanne Solbakk 1981 Tromsø, Noruega/Tromsø, Norway a
m Rafael Ontiverde 1966 Oaxaca, México/Oaxaca, Mexico a4
f Delfina Arroyal 1999 Mendoza, Argentina a
m Cillian Maddoway 1992 Cork, Irlanda/Cork, Ireland a
f Estrella Monfort-Gil 1949 Castellón, España/Castellón, Spain a
m Dimitri Valkanis 1970 Tesalónica, Grecia/Thessaloniki, Greece a
f Noa Benarroyo 1993 Haifa, Israel a
m Eloy Sarmenteros 1984 León, España/León, Spain a
f Valeria Quispe-Luna 1990 Cusco, Perú/Cusco, Peru a4
m Jonas Wiekert 1988 Hamburgo, Alemania/Hamburg, Germany a
f Rebeca Altamar 1986 Santander, España/Santander, Spain a
m Ulises Carranzo 1977 Quito, Ecuador a
f Fleur Desmarest 1979 Lille, Francia/Lille, France a
m Tariq Mansouri-Leal 1991 Tetuán, Marruecos/Tétouan, Morocco a4
f Gala Montesclaros 1974 Zaragoza, España/Zaragoza, Spain a
m Benjamín Oteiral 1995 Pontevedra, España/Pontevedra, Spain a
f Tamsin Greaveley 1987 Wellington, Nueva Zelanda/Wellington, New Zealand a3
m Vicente Lobregat 1958 Murcia, España/Murcia, Spain a
f Ilaria Fontebuona 1989 Génova, Italia/Genoa, Italy a
m Wes Tallindon 1980 Halifax, Canadá/Halifax, Canada a5
f Clara Iturbide-Sanz 1970 San Sebastián, España/San Sebastián, Spain d
m Martín Escudella 1975 Buenos Aires, Argentina d
f Saoirse Hallorin 1982 Dublín, Irlanda/Dublin, Ireland d
m Kenji Morisawa 1964 Nagano, Japón/Nagano, Japan d2
f Renée Vauclair 1978 Burdeos, Francia/Bordeaux, France d
m Adrián Zalduendo 1986 Vitoria, España/Vitoria, Spain d
f Jimena Cortázar-Ruiz 1988 Bogotá, Colombia d4
m Oliver Penhallow-Reed 1973 Cardiff, Reino Unido/Cardiff, United Kingdom d
f Marina Falgueras 1991 Tarragona, España/Tarragona, Spain d
m Nuno Teixedo 1969 Coímbra, Portugal/Coimbra, Portugal d
f Pía Undurragal 1984 Santiago, Chile d
m Emiliano Garzafría 1980 Monterrey, México/Monterrey, Mexico d
f Sunniva Aakerhus 1976 Bergen, Noruega/Bergen, Norway d
m Lorenzo Abruzzetti 1959 Turín, Italia/Turin, Italy d
f Laia Puigdellà 1985 Manresa, España/Manresa, Spain w
m Samuel Ortigueral 1974 Lugo, España/Lugo, Spain w
f Harriet Quillmore 1981 Norwich, Reino Unido/Norwich, United Kingdom w
m Damián Roselló-Pino 1990 Palma, España/Palma, Spain w
f Micaela Sotomayor-Vega 1987 La Plata, Argentina w
m Étienne Rochambault 1968 Ginebra, Suiza/Geneva, Switzerland w
f Julieta Armendarra 1993 Morelia, México/Morelia, Mexico w
m Arvid Stenqvist 1979 Gotemburgo, Suecia/Gothenburg, Sweden w
f Elvira Montagut-Lis 1966 Tarifa, España/Tarifa, Spain s
m Pablo Serranegra 1983 Granada, España/Granada, Spain s
f Yoko Amamiyama 1972 Fukuoka, Japón/Fukuoka, Japan s2
m Leandro Fierroluna 1977 Salta, Argentina s
f Astrid Falkenrath 1989 Viena, Austria/Vienna, Austria s
m Simón Barrientos-Vela 1985 Medellín, Colombia s5
f Olga Marchenkova-Ruiz 1975 Madrid, España/Madrid, Spain c
m Julen Aristegia 1982 Getaria, España/Getaria, Spain c
f Cecilia Montevago 1990 Punta del Este, Uruguay c
m Callum Strathaven 1971 Inverness, Reino Unido/Inverness, United Kingdom c
m Fabián Nahuelquir 1986 Bariloche, Argentina c4
f Dolores Santangelina 1963 Málaga, España/Málaga, Spain p
m Ignacio Villaescudo 1967 Toledo, España/Toledo, Spain p
f Priya Ramanathar 1980 Birmingham, Reino Unido/Birmingham, United Kingdom p5
m Ludovic Tessonnier 1972 Bruselas, Bélgica/Brussels, Belgium p
f Amaia Goñibarren 1988 Tudela, España/Tudela, Spain e
m Theo Karalambos 1984 Atenas, Grecia/Athens, Greece e
f Solveig Norrland 1978 Estocolmo, Suecia/Stockholm, Sweden e
m Rodrigo Cañaveras 1991 Guanajuato, México/Guanajuato, Mexico e4
f Victoria Almenara-Paz 1979 Córdoba, España/Córdoba, Spain r
m Gaspard Delavigne 1970 Estrasburgo, Francia/Strasbourg, France r
f Rin Kawatsuka 1987 Nagoya, Japón/Nagoya, Japan r2
`;
